#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "glisseo/loudness/Itu1770Settings.h"
#include "glisseo/loudness/KWeighting.h"
#include "glisseo/loudness/OverDetector.h"
#include "glisseo/loudness/TruePeak.h"
#include "nfcommonlib/audio/PeakHoldWindows.h"
#include "nfcommonlib/audio/rates/Averager.h"
#include "platform/threads/Clock.h"

using LoudnessRunFlags = std::array<std::atomic<bool>, kLoudnessWindows>;

// The three peaks of a meter: each falls slowly, but not below the largest value of its hold time.
class CLoudnessPeakHolds {
public:
    void Init(const Itu1770Settings& settings);
    void Update(int32_t peak, int samples);
    void ResetWindows();
    void ClearValues() { values_.fill(0); }
    int32_t Get(size_t hold) const { return values_[hold]; }

private:
    std::array<int32_t, 3> decay_{};
    std::array<CPeakHoldWindows, 3> windows_;
    std::array<int32_t, 3> values_{};
    int sinceStep_ = 0;  // samples since the values fell last
};

// One channel of CItu1770: weighted energy in its windows, peaks and overs.
class CItu1770_Channel {
public:
    CItu1770_Channel(const Itu1770Settings& settings, const LoudnessRunFlags& runFlags);

    // Returns the block's peak, in 24-bit units.
    int32_t Process(const int32_t* samples, int count, platform::TickMs now);
    void Reset();

    // Mean energy of a window; 2^29 is that of full scale.
    int64_t GetMeanEnergy(size_t window) const;
    const CLoudnessPeakHolds& GetHolds() const { return holds_; }

    std::atomic<platform::TickMs> overTime{0};  // of the last over, 0: none
    std::atomic<bool> noOver{false};            // never shows any

private:
    void SizeWindows(int count);
    void FeedWindows(uint64_t energy, int count);
    void FinishSlot(int64_t meanEnergy);
    bool FindOver(const int32_t* samples, int count, int32_t peak);

    const Itu1770Settings& settings_;
    const LoudnessRunFlags& runFlags_;
    const int inputShift_;

    CKWeighting weighting_;
    CTruePeak truePeak_;
    CLoudnessPeakHolds holds_;
    COverDetector overs_;

    // Windows are made of slots as long as the first block. Blocks of another length are shared out among them.
    std::array<CAverager, kLoudnessWindows> windows_;
    int slotLength_ = 0;
    int slotFill_ = 0;
    double slotEnergy_ = 0;

    struct Sum {
        uint64_t energy = 0;
        int64_t samples = 0;
    };
    std::array<Sum, kLoudnessWindows> sums_;  // of windows since the reset
};
