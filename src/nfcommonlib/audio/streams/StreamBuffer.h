#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/timers/TimerSyncRef.h"

// Samples of all channels. A channel may run at 2, 4 or half the base rate: its shift tells.
class CStreamBufferBlock {
public:
    // frames counts at the base rate; no shifts: all channels run at it.
    CStreamBufferBlock(int frames, int channelCount, const std::vector<int>& channelShifts = {});
    virtual ~CStreamBufferBlock() = default;

    int32_t* GetChannel(int channel) { return channels_[channel]; }
    int32_t* const* GetChannels() { return channels_.data(); }
    int GetChannelCount() const { return static_cast<int>(channels_.size()); }
    int GetFrames() const { return frames_; }

    int64_t position = -1;  // in the stream, in frames; -1: behind the block before it
    uint32_t index = 0;     // counts the blocks without a position of their own; wraps

private:
    int frames_;
    std::vector<int32_t> samples_;
    std::vector<int32_t*> channels_;
};

struct CStreamBufferSettings {
    int sampleRate = 48000;
    int target = 144000;          // frames between play-out and the newest data
    float catchUpFactor = 4.0f;   // play-out that lags by more than this many targets
    float catchUpSeconds = 0.5f;  // and by more than this jumps forward
    int keepSpan = 480000;        // frames; older blocks go
    int channelCount = 2;
    std::vector<int> channelShifts;  // one for each channel, or none
    bool timerDriven = true;         // else the owner calls ReadSamples
    int outputBlockSize = 512;
    std::string name;

    bool operator==(const CStreamBufferSettings&) const = default;
    // Then a running buffer needs SetTarget only.
    bool EqualsButForTarget(CStreamBufferSettings other) const {
        other.target = target;
        return *this == other;
    }
};

class CStreamBuffer;

class CStreamBufferCallback {
public:
    // On the timer thread. Silence while not active.
    virtual void OnStreamBlock(CStreamBuffer& buffer, int32_t* const* channels, int frames, bool active) = 0;

protected:
    ~CStreamBufferCallback() = default;
};

// Plays blocks that arrive at an uneven pace from another clock at a steady one. The pace is up to 0.2 % off the
// nominal rate, so that the amount buffered stays near the target.
class CStreamBuffer : public ITimerSyncRef {
public:
    explicit CStreamBuffer(CStreamBufferCallback* callback = nullptr);
    virtual ~CStreamBuffer();
    CStreamBuffer(const CStreamBuffer&) = delete;
    CStreamBuffer& operator=(const CStreamBuffer&) = delete;

    void SetCallback(CStreamBufferCallback* callback) { callback_ = callback; }  // before Configure
    // Empties it and starts. False when the shifts don't match the channels.
    bool Configure(const CStreamBufferSettings& settings);
    void Stop();
    void Clear();  // play-out waits for the target again

    void AddBlock(std::unique_ptr<CStreamBufferBlock> block);
    void ReadSamples(int32_t* const* channels, int frames);
    void SetTarget(int frames);

    void OnTimerSyncRef(CTimerSyncRef* reference, int samples) override;

    // Play-out rate for an average distance from the target.
    static double ChooseRate(double nominalRate, int target, int averageError);

    // --- Idle: no program switches these on ---
    void DisableTimer() { ticking_ = false; }  // no more callbacks until the next Configure
    bool IsActive() const;

private:
    using Blocks = std::list<std::unique_ptr<CStreamBufferBlock>>;

    void Insert(std::unique_ptr<CStreamBufferBlock> block);
    bool FindReadBlock();
    void DropBefore(int64_t position);
    void DropAll();

    mutable CSimpleMutex mutex_{"CStreamBuffer::mutex"};
    CStreamBufferCallback* callback_;
    CStreamBufferSettings settings_;
    Blocks blocks_;            // by position
    Blocks::iterator newest_;  // inserted last, where the next one probably belongs
    Blocks::iterator reading_;
    int64_t readPosition_ = -1;
    int64_t newestPosition_ = 0;
    int64_t nextPosition_ = 0;
    uint32_t nextIndex_ = 0;
    bool running_ = false;
    std::atomic<bool> ticking_{false};
    bool active_ = false;
    std::unique_ptr<CStreamBufferBlock> output_;
    CAverager fillError_;
    CTimerSyncRef timer_;
};
