#pragma once

#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/sound/SoundDriver.h"

// The calls to one sound driver. Without a loaded driver every call does nothing and answers false, zeros or the name
// "None", so callers need not know whether there is one. Control thread only, except as noted.
class CAsio {
public:
    virtual ~CAsio();

    static std::vector<std::string> GetDriverNames();
    [[nodiscard]] bool LoadDriver(const std::string& name);  // in place of the one that is loaded
    bool IsDriverLoaded() const { return driver_ != nullptr; }

    [[nodiscard]] bool ASIOInit();
    void ASIOExit();  // releases the driver
    [[nodiscard]] bool ASIOStart();
    void ASIOStop();
    std::string GetDriverTitle() const;  // as the driver calls itself
    int GetDriverVersion() const;
    std::string GetDriverError() const;

    std::pair<int, int> ASIOGetChannels() const;   // inputs, outputs
    std::pair<int, int> ASIOGetLatencies() const;  // frames: input, output
    platform::SoundBufferSizes ASIOGetBufferSize() const;
    double ASIOGetSampleRate() const;
    [[nodiscard]] bool ASIOSetSampleRate(double rate);
    std::vector<platform::SoundClockSource> ASIOGetClockSources() const;
    [[nodiscard]] bool ASIOSetClockSource(int index);
    platform::SoundChannelInfo ASIOGetChannelInfo(bool isInput, int channel) const;

    [[nodiscard]] bool ASIOCreateBuffers(std::span<platform::SoundBuffer> buffers, int frames,
                                         platform::ISoundDriverCallback& callback);
    void ASIODisposeBuffers();
    void ASIOOutputReady();      // on the driver's thread
    bool IsFreeRunning() const;  // no clock: the next block comes when this one is done

private:
    std::unique_ptr<platform::ISoundDriver> driver_;
};
