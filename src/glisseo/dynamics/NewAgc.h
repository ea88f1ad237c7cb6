#pragma once

#include <array>
#include <cstdint>

#include "glisseo/dynamics/CommonCoreFunctions.h"

// Slow level control: measures the side chain's RMS level in windows of 256 samples and moves the gain towards the one
// that brings it to the target. The loudest level of about the last second counts as well, so that pauses don't raise
// the gain.
class CNewAgc : public CCommonCoreFunctions {
public:
    static constexpr int kMaxChannels = 8;

    CNewAgc() { Reset(); }

    void Reset();
    double SetRatio(double ratio);  // returns its reciprocal

    // At most 8 channels. Buffers may be shared.
    void Process(const int32_t* const* inputs, int32_t* const* outputs, const int32_t* const* sideChain, int channels,
                 int count);

    int32_t GetMappedGain() const { return mappedGain_; }  // what is applied, before smoothing
    int32_t GetInverseGain() const { return inverseGain_; }
    int32_t GetMappedMaximumGain() const { return mappedMaximumGain_; }

    int32_t resetGain = 4 * kUnityGain;
    int32_t gain = 0;
    int32_t maximumGain = 32 * kUnityGain;
    // Parts of the way to the wanted gain that each window covers: 1/16384 down, 1/65536 up. Upwards a window adds no
    // more than riseSpeed / 16384 of the gain itself.
    int32_t fallSpeed = 82;
    int32_t riseSpeed = 32;
    int32_t targetLevel = 0x4000;
    int32_t ratioExponent = kUnityExponent / 2;
    int gateMode = 0;  // as CAgc::GateMode

    // --- Idle: no program switches these on ---
    bool belowUnitySwitch = false;  // gains below 1 are applied as they are
    // 0 to 255, of the latest window.
    uint8_t GetLevelMeter() const;
    uint8_t GetTargetGainMeter() const;
    uint8_t GetReductionMeter() const;

private:
    static constexpr int kWindow = 256;  // samples

    struct HoldSlot {
        int32_t level;
        int32_t age;
    };
    struct Scale {
        int32_t target;
        int shift;  // of the samples before they are squared
    };

    int32_t Map(int32_t value) const;
    Scale GetScale() const;
    void SetShift(int shift);
    void UpdateWindow(int32_t target, int channels);
    int32_t GetHeldLevel(int32_t level);
    void MoveGain(int32_t wanted);

    int32_t mappedGain_ = 0;
    int32_t inverseGain_ = 0;
    int32_t mappedMaximumGain_ = 0;
    int32_t usedLevel_ = 0;   // of the latest window, for the meters
    int32_t wantedGain_ = 0;  // likewise
    int shift_ = 0;           // by which the levels below were measured
    std::array<int64_t, kMaxChannels> squares_;
    int windowPosition_ = 0;
    int32_t smoothedLevel_ = 0;
    std::array<HoldSlot, 8> slots_;
    int32_t smoothed1_ = 0;
    int32_t smoothed2_ = 0;
};
