#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "glisseo/dynamics/CommonCoreFunctions.h"

// Smooths the gain of a look-ahead limiter: four or eight one-pole stages.
class CNatlFilter {
public:
    void Set(const std::array<uint8_t, 4>& shifts, bool fourStages);
    void Settle(int32_t gain) { stages_.fill(gain); }
    void Smooth(int32_t* gains, int count);
    bool IsSettled(int32_t gain) const;  // Smooth would change no stage
    int32_t GetGain() const { return stages_[fourStages_ ? 3 : 7]; }

private:
    std::array<int32_t, 8> stages_{};
    std::array<uint8_t, 8> shifts_{};
    bool fourStages_ = false;
};

// Look-ahead peak limiter for one channel: the audio is delayed, so that the smoothed gain has arrived when the peak
// does. The four largest recent peaks hold the gain down. The output is the same however a stream is cut into blocks.
class CNewNatl {
public:
    struct LookaheadEntry {
        int lookahead;  // samples
        std::array<uint8_t, 4> shifts;
        bool fourStages;
    };
    // Smoothing that suits a look-ahead of 25, 36, 48, 60, 96 or 192 samples; none for others.
    static LookaheadEntry LookaheadTable(int lookahead, bool fourStages);

    static constexpr int32_t kKeepThreshold = -1;

    CNewNatl();
    virtual ~CNewNatl() = default;

    // All three start the limiter afresh, without release shifts and floor. They allocate only for a longer delay than
    // ever before. The look-ahead is at most the delay.
    void Configure(int delay, int lookahead, int32_t threshold);
    void ConfigureForLookahead(int delay, const LookaheadEntry& entry);
    void ConfigureExplicit(int delay, int lookahead, int32_t threshold, int shift0, int shift1, int shift2, int shift3);

    // Fast and slow one-pole recovery of the gain; 0 and 0: none.
    void SetReleaseShifts(int fast, int slow);
    void SetThreshold(int32_t threshold) { threshold_ = threshold; }
    void SetAltThreshold(int32_t threshold) { altThreshold_ = threshold; }
    void SelectAltThreshold(bool on) { useAltThreshold_ = on; }
    void SetBypass(bool on) { bypass_ = on; }  // the delay stays
    int GetDelay() const { return delay_; }

    // In and out may be the same.
    void Process(const int32_t* input, int32_t* output, int count);
    void DelayOnly(const int32_t* input, int32_t* output, int count);
    void ClearHistory();

    // Meters read these; 2^17, 2^24, 2^30 and 2^17 are 1.
    int32_t minimumGain = kUnityGain;  // the reader sets it back to 1
    int32_t gainMeter = 0;
    int32_t releaseState = 0;
    int32_t releaseTarget = 0;

    int32_t gainFloor = 0;

private:
    static constexpr int kChunk = 256;  // samples

    // The four largest recent peaks, each for a time of its own. Times are counted in samples and wrap.
    struct HeldPeaks {
        std::array<int32_t, 4> peaks{};
        std::array<uint32_t, 4> ends{};
        uint32_t now = 0;
        uint32_t nextEnd = 0;

        void Add(int32_t peak, int32_t duration);
        void Expire();
        int32_t GetLargest() const;
    };

    void Fill(const int32_t* input, int count);
    void Advance(int count);
    int32_t GetThreshold() const { return bypass_ ? INT32_MAX : useAltThreshold_ ? altThreshold_ : threshold_; }
    void RunLimiter(const int32_t* audio, const int32_t* detector, int32_t* output, int count);
    bool IsAtRest(const int32_t* detector, int count) const;
    void MoveGains(const int32_t* detector, int32_t* gains, int count);
    void FindTargets(const int32_t* detector, int32_t* targets, int count);
    void FilterRelease(int32_t* targets, int count);

    CNatlFilter smoother_;
    HeldPeaks held_;
    std::vector<int32_t> line_;  // the last samples, as many as the delay, followed by the chunk being processed
    int32_t targetGain_ = kUnityGain;
    int lookahead_ = 0;
    int delay_ = 0;
    int32_t threshold_ = 0;
    int32_t altThreshold_ = 0;
    int releaseShiftFast_ = 0;
    int releaseShiftSlow_ = 0;
    bool useAltThreshold_ = false;
    bool bypass_ = false;
};
