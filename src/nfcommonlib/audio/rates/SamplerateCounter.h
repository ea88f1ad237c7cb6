#pragma once

#include <atomic>

#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/timers/MultimediaTimer.h"

// Counts samples, or bytes, over fixed intervals and averages them into a rate. Coarser than CMeasureSampleRate, but it
// doesn't care how the data is cut up. Any thread may add and ask.
class CMeasureSamplerate : public CTimerHandler {
public:
    CMeasureSamplerate();
    ~CMeasureSamplerate() override;

    // Averages this many intervals after skipping some. An interval of 0 switches it off.
    void Start(int intervalMs, int length, int warmUp);
    void Stop();
    void ResetTimer() { timer_.Disable(); }  // no more intervals end until the next Start

    void AddSamples(int samples);
    int GetRate() const;  // per second
    int GetCount() const { return averager_.GetCount(); }
    void KeepNewest(int count);
    void Reset();

    void OnTimer(CTimerBase* timer) override;

private:
    CSimpleCritSec lock_{"CMeasureSamplerate::critsec"};
    CAverager averager_;
    int counted_ = 0;
    std::atomic<int> intervalMs_{0};
    std::atomic<bool> seenData_{false};
    CSharedTimer timer_;
};
