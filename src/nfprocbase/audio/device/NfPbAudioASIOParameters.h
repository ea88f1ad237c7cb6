#pragma once

#include <array>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameter.h"
#include "platform/sound/SoundDriver.h"

class CNfPbAudioList;
class CNfPbAudioParameters;
struct CNfPbAudioSetup;

// What the operator sees and chooses of a sound card: the driver, its rate and clock, and which channel of the card
// each channel of the engine is connected to. Choices stay while the card is absent.
class CNfPbAudioASIO_Parameters {
public:
    CNfPbAudioASIO_Parameters(CNfParameterCallback& owner, CNfPbAudioParameters& parameters)
        : owner_(owner), all_(parameters) {}

    void Build(const CNfPbAudioSetup& setup, const CNfPbAudioList& channels);

    // The driver that was chosen, installed or not; empty when there is to be none.
    std::string GetDriverName() const;
    bool IsEnabled() const;
    int GetSelection(int channel) const { return selections_[static_cast<size_t>(channel)]->GetValue(); }  // -1: off
    std::string GetClockSourceName() const;  // empty while the operator has not chosen one: the card keeps its own
    // The channel whose tone this parameter switches; -1 when it is something else.
    int FindTestTone(const CNfParameter* parameter) const;

    // The choices that there are now. What was chosen before stays chosen, also when it is not among them.
    void SetDrivers(const std::vector<std::string>& names);
    void SetDeviceChannels(bool isInput, const std::vector<std::string>& names);
    void SetClockSources(const std::vector<platform::SoundClockSource>& sources);
    CNfMultistringList GetDeviceChannels(bool isInput) const { return items_[isInput]; }  // "Off" first

    CNfParameter* device = nullptr;
    CNfParameter* threadPriority = nullptr;
    CNfParameter* bufferSize = nullptr;
    CNfParameter* setsRate = nullptr;
    CNfParameter* rate = nullptr;
    CNfParameter* clockSource = nullptr;
    CNfParameter* controlPanel = nullptr;
    CNfParameter* reloadDriver = nullptr;
    CNfParameter* test = nullptr;
    CNfParameter* status = nullptr;
    CNfParameter* error = nullptr;

private:
    void BuildTestTones(const CNfPbAudioList& channels);
    void BuildSelections(const CNfPbAudioList& channels, bool isInput);

    CNfParameterCallback& owner_;
    CNfPbAudioParameters& all_;
    bool offersDisabled_ = false;
    std::vector<CNfParameter*> testTones_, selections_;  // by channel; inputs have no tone
    // Of the outputs and the inputs.
    std::array<std::vector<CNfParameter*>, 2> directions_;
    std::array<CNfMultistringList, 2> items_;
};
