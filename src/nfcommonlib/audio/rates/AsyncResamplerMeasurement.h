#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Told after every measured block.
class IAsyncResamplerObserver {
public:
    virtual void OnBlockMeasured() = 0;

protected:
    ~IAsyncResamplerObserver() = default;
};

// Finds the true sample rate and the timing jitter of a stream from the arrival times of its blocks. Staggered windows
// time long and short stretches of the stream: the short ones give a first estimate and notice a change of rate, the
// long ones a figure that holds to some ppm.
//
// One thread adds blocks; any thread may read or reset.
class CAsyncResampler_Measurement {
public:
    struct Block {
        int64_t timestampUs = 0;
        int samples = 0;
    };
    static constexpr int kBlockLogSize = 256;

    CAsyncResampler_Measurement();
    virtual ~CAsyncResampler_Measurement() = default;

    // Long windows are 4 x windowBase samples, short ones a quarter of it. Without a nominal rate (0) the first
    // estimate comes from the stream. With checkRate, a jump of the rate beyond the tolerance starts anew.
    void Configure(int windowBase, bool checkRate, double nominalRate, double tolerance);
    void AddBlock(int samples, int64_t timestampUs);
    void Reset();

    double GetSlowRate() const { return slowRate_; }  // Hz, 0 while unknown
    double GetFastRate() const { return fastRate_; }
    double GetNominalRate() const { return nominalRate_; }
    double GetDeviation() const { return deviationPercent_; }  // of the last block interval, percent
    double GetJitterMax() const;                               // of about the last second, percent

    // --- Idle: no program switches these on ---
    void SetObserver(IAsyncResamplerObserver* observer) { observer_ = observer; }
    bool TakeRateChanged() { return rateChanged_.exchange(false); }
    std::vector<Block> GetBlockLog() const;  // the newest blocks, oldest first

private:
    // Times a stretch of the stream again and again.
    struct Window {
        int length = 1;  // samples
        int phase = 0;   // where it starts, so that the windows end one after another
        int counted = 0;
        int countedAtStart = 0;
        int64_t startUs = 0;  // 0: not yet

        void Restart();
        // The period of one sample in picoseconds, when the stretch ends with this block.
        std::optional<int> Step(int samples, int64_t timestampUs);
    };
    static std::vector<Window> MakeWindows(int count, int length);

    void LogBlock(int samples, int64_t timestampUs);
    void MeasureInterval(int samples, int64_t timestampUs);
    void MeasureSlow(int samples, int64_t timestampUs);
    void MeasureFast(int samples, int64_t timestampUs);
    bool HasRateChanged(int periodPs);

    mutable CSimpleCritSec mutex_{"CAsyncResampler_Measurement::mutex"};
    std::vector<Window> slowWindows_;
    std::vector<Window> fastWindows_;
    CAverager slowPeriods_;
    CAverager smoothedPeriods_;
    CAverager fastPeriods_;
    CAverager checkPeriods_;
    CAverager intervalRatios_;  // per mille, at least 1000

    bool checkRate_ = false;
    double tolerance_ = 1.05;
    std::atomic<double> nominalRate_{0.0};
    std::atomic<double> slowRate_{0.0};
    std::atomic<double> fastRate_{0.0};
    std::atomic<double> deviationPercent_{0.0};
    std::atomic<bool> rateChanged_{false};

    int64_t previousUs_ = 0;
    int64_t jitterSizedUs_ = 0;
    bool jitterSettling_ = false;
    int blockCount_ = 0;
    std::array<Block, kBlockLogSize> blockLog_;
    int blockLogNext_ = 0;
    std::atomic<IAsyncResamplerObserver*> observer_{nullptr};
};

// --- Idle: no program switches these on ---

// The two ends of a measurement over a fixed time.
struct CAsyncResampler_FixedDurationTimer {
    int64_t firstUs = 0;
    int64_t lastUs = 0;
};
