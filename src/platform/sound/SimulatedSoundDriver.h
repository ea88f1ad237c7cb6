#pragma once

#include <memory>
#include <random>
#include <string>
#include <vector>

#include "platform/sound/SimulatedSound.h"
#include "platform/sound/SoundThread.h"

namespace platform {

// A device without hardware. Its clock decides when a block is due; when the thread comes more than a whole block too
// late, the blocks in between are lost as on a card, though no sample of the signals is.
class CSimulatedSoundDriver : public ISoundDriver {
public:
    ~CSimulatedSoundDriver() override { DisposeBuffers(); }

    bool Init() override;
    std::string GetName() const override { return kSimulatedSoundName; }
    int GetVersion() const override { return 1; }
    std::string GetErrorText() const override { return errorText_; }

    int GetInputCount() const override { return settings_.inputCount; }
    int GetOutputCount() const override { return settings_.outputCount; }
    SoundChannelInfo GetChannelInfo(bool isInput, int channel) const override;
    SoundBufferSizes GetBufferSizes() const override;
    double GetSampleRate() const override { return settings_.sampleRate; }
    bool SetSampleRate(double rate) override;
    std::vector<SoundClockSource> GetClockSources() const override { return {{"Internal", true}}; }
    bool SetClockSource(int index) override { return index == 0; }

    bool CreateBuffers(std::span<SoundBuffer> buffers, int frames, ISoundDriverCallback& callback) override;
    void DisposeBuffers() override;
    bool Start() override;
    void Stop() override;
    void OutputReady() override;
    bool IsFreeRunning() const override { return settings_.freeRunning; }

    // A cable from an output to an input delays by one block.
    int GetInputLatency() const override { return frames_; }
    int GetOutputLatency() const override { return 0; }

private:
    using Rows = std::vector<std::vector<int32_t>>;

    bool Run();
    void RunBlock(int index, const SoundTimeInfo& time);
    bool MakeTrouble();         // false when the device wants to be reset
    double GetBlockNs() const;  // by the device's clock
    int64_t GetJitterNs();
    void AdvanceClock(double ns);
    void SkipBlocks(int64_t blocks);

    SimulatedSoundSettings settings_;
    std::string errorText_;
    ISoundDriverCallback* callback_ = nullptr;
    int frames_ = 0;

    std::vector<SoundBuffer> buffers_;
    std::vector<std::byte> memory_;  // of all buffer halves
    Rows inputs_, outputs_;          // of all channels, as the signals have them
    std::vector<int32_t*> inputRows_, outputRows_;
    std::unique_ptr<ISimulatedSoundSignals> signals_;

    CSoundThread thread_;
    int index_ = 0;
    bool outputsTaken_ = false;
    int64_t position_ = 0;                  // samples since the start, with the lost ones
    int64_t dueNs_ = 0;                     // when the coming block is complete
    double dueRemainderNs_ = 0;             // part of a nanosecond, so that the rate is true for years
    double nextStall_ = 0, nextReset_ = 0;  // samples
    std::minstd_rand random_;
};

}  // namespace platform
