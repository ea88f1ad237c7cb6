#pragma once

#include <memory>
#include <random>
#include <string>
#include <vector>

#include "platform/sound/SimulatedSound.h"
#include "platform/sound/SoundDepth.h"
#include "platform/sound/SoundLoop.h"
#include "platform/sound/SoundThread.h"

namespace platform {

// A device without hardware, as deep as a card. Its clock decides when a block is due; when the thread comes later than
// the depth allows, the blocks in between are lost as on a card, though no sample of the signals is.
class CSimulatedSoundDriver : public ISoundDriver, private ISoundLoopDevice {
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

    int GetInputLatency() const override { return frames_; }
    int GetOutputLatency() const override { return settings_.freeRunning ? 0 : (depth_.GetBlocks() - 1) * frames_; }

private:
    // One row for each channel, as the signals have them.
    struct Block {
        Block(int channels, int frames);
        Block(Block&&) = default;
        Block& operator=(Block&&) = default;

        std::vector<std::vector<int32_t>> samples;
        std::vector<int32_t*> rows;
    };

    // On the audio thread.
    int WaitForBlock(int timeoutMs) override;
    int MoveBlock() override;
    int GetHeldBlocks() const override { return depth_.GetBlocks(); }
    int Restart() override;
    void BeginBlock();
    bool MakeTrouble();         // false when the device wants to be reset
    double GetBlockNs() const;  // by the device's clock
    void AdvanceClock(double ns);
    void FillOutputs();  // with silence

    SimulatedSoundSettings settings_;
    std::string errorText_;
    ISoundDriverCallback* callback_ = nullptr;
    int frames_ = 0;

    std::vector<SoundBuffer> buffers_;
    std::vector<std::byte> memory_;  // of all buffer halves
    std::unique_ptr<ISimulatedSoundSignals> signals_;
    Block input_{0, 0};
    std::vector<Block> outputs_;  // the next one to be played first; the last one is being made

    CSoundThread thread_;
    CSoundDepth depth_;
    int index_ = 0;
    bool outputsTaken_ = false;
    int64_t position_ = 0;                  // samples since the start, with the lost ones
    int64_t dueNs_ = 0;                     // when the coming block is complete
    int64_t readyNs_ = 0;                   // when the thread hears of it
    int64_t lateNs_ = 0;                    // from dueNs_ until it came for it
    double dueRemainderNs_ = 0;             // part of a nanosecond, so that the rate is true for years
    double nextStall_ = 0, nextReset_ = 0;  // samples
    std::minstd_rand random_;
};

}  // namespace platform
