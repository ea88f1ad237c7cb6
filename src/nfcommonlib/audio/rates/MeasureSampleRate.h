#pragma once

#include <atomic>
#include <cstdint>

#include "nfcommonlib/audio/rates/AsyncResamplerMeasurement.h"
#include "platform/threads/Clock.h"

// Tells whether an audio device's stream is alive and at what rate it really runs. The device's thread adds blocks, any
// thread asks. Times are those of platform::MonotonicUs.
class CMeasureSampleRate {
public:
    virtual ~CMeasureSampleRate() = default;

    void Start(int windowBase, double nominalRate, int64_t nowUs = platform::MonotonicUs());
    void AddSamples(int samples, int64_t nowUs = platform::MonotonicUs());
    void Stop();

    // Alive: a block came within the last ten block lengths, and the last 500 ms.
    bool IsAlive(int64_t nowUs = platform::MonotonicUs()) const;
    bool IsSignalLost(int64_t nowUs = platform::MonotonicUs()) const;     // with 500 ms of grace after Start
    bool IsSignalMissing(int64_t nowUs = platform::MonotonicUs()) const;  // true before the first block; 250 ms

    double GetRate(int64_t nowUs = platform::MonotonicUs()) const;       // Hz, 0 when not alive
    double GetJitter(int64_t nowUs = platform::MonotonicUs()) const;     // of the last block, percent
    double GetJitterMax(int64_t nowUs = platform::MonotonicUs()) const;  // of about the last second, percent

    CAsyncResampler_Measurement& GetMeasurement() { return measurement_; }

private:
    CAsyncResampler_Measurement measurement_;
    std::atomic<bool> configured_{false};
    std::atomic<int64_t> startUs_{0};
    std::atomic<int64_t> lastBlockUs_{0};  // 0: none yet
    std::atomic<int> lastBlockSamples_{0};
};

// Power of two of a standard sample rate against 48 kHz (or 44.1 kHz); -1 for any other rate.
int GetSampleRateShift(int rateHz);
