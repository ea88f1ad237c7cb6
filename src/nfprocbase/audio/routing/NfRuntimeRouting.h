#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "newframeworklib/choices/NfMultistring.h"
#include "newframeworklib/tree/base/NfObjectClient.h"
#include "nfaudioout/monitor/NfAudioOut.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfprocbase/audio/NfPbAudioCallback.h"
#include "nfprocbase/audio/routing/NfRrDeviceClientList.h"

class CNfPbAudioList;

// Some neighbouring output channels of a device. They are silent until the product initialises the renderer.
struct CNfRrDestination {
    void Render(int32_t* const* outputs, int frames);  // all outputs of the device; its thread

    int firstChannel = 0, channelCount = 0;
    CNfAudioOut renderer;
    CDitheredVolumeControl volume;
};

// Connects the devices of one list, for products that do not take their blocks themselves: inputs go to the clients
// that have asked for them, outputs are filled by monitor outputs.
class CNfRuntimeRouting : public CNfPbAudioCallback, private CNfObjectClient {
public:
    struct Setup {
        CNfBuilder* tree = nullptr;
        CNfPbAudioList* list = nullptr;
        int channelsPerDestination = 2;
    };

    ~CNfRuntimeRouting() override { TeardownRuntimeRouting(); }

    void SetupRuntimeRouting(const Setup& setup);  // before the devices start
    void HaltRuntimeRouting();                     // outputs are silent from now on; waits for nothing
    void TeardownRuntimeRouting();                 // the devices and the tree's threads have stopped

    // Devices are numbered by their CNfPbAudio::routing.
    const std::vector<CNfParameterMultistringItem>& GetInputDeviceChoices() const { return inputDeviceChoices_; }
    const std::vector<CNfParameterMultistringItem>& GetInputChannelChoices(int input) const;
    CNfRrDeviceClientList& GetClients(int input) { return clientLists_.at(input); }
    std::deque<CNfRrDestination>& GetDestinations(int destination) { return destinationDevices_.at(destination); }
    int GetSampleRate() const { return sampleRate_; }  // of the first device that is in use; 0 without one

    void OnOutputBlock(CNfPbAudio& device, int32_t* const* outputs, int frames) override;
    void OnInputBlock(CNfPbAudio& device, int32_t* const* inputs, int frames) override;
    void OnDeviceBlock(CNfPbAudio& device, int32_t* const* channels, int frames) override;

private:
    void AddInputs(CNfPbAudio& device);
    void AddOutputs(CNfPbAudio& device);
    void OnAudioListTitleChanged(int list, const CNfTitle& title) override;

    Setup setup_;
    int sampleRate_ = 0;
    std::vector<CNfParameterMultistringItem> inputDeviceChoices_;
    std::vector<std::vector<CNfParameterMultistringItem>> inputChannelChoices_;
    std::deque<CNfRrDeviceClientList> clientLists_;
    std::deque<std::deque<CNfRrDestination>> destinationDevices_;
};
