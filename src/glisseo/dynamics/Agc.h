#pragma once

#include <array>
#include <cstdint>

#include "glisseo/dynamics/CommonCoreFunctions.h"

// How a gain rider works; computed on another thread and handed over between two blocks.
struct AgcSettings {
    static constexpr int kMaxChannels = 32;
    static constexpr int kReleaseTableLength = 64;

    AgcSettings() { SetReleaseShape(50); }

    // Per cent; the higher, the faster low gains recover.
    void SetReleaseShape(int percent);
    // Both return the reciprocal of the ratio, 0 when it is infinite (negative).
    double SetRatio(double ratio);
    double SetBelowRatio(double ratio);

    int32_t attack = 0;  // coefficients of CCommonCoreFunctions
    int32_t release = 0;
    int32_t threshold = 32000;  // of the side chain, in samples
    int32_t speechAttack = 0;
    int32_t speechRelease = 0;
    int32_t speechThreshold = 32000;
    int32_t maximumGain = kUnityGain;
    int32_t releaseCeiling = INT32_MAX;  // idle: the gain only rises below it
    int32_t gainFloor = 0;
    int32_t ratioExponent = kUnityExponent;
    int32_t belowUnityExponent = kUnityExponent;
    bool belowUnityRatio = true;                         // a ratio of its own for gains below 1
    bool fastMode = false;                               // idle: ten times as fast
    std::array<uint8_t, kMaxChannels> detectorShifts{};  // make side-chain channels count less, by 6 dB a bit

    std::array<int32_t, kReleaseTableLength> releaseTable;  // by gain, in steps of 0.25

private:
    int32_t releaseBase_ = 0;
};

// Gain rider: one gain for all channels that falls at once while any side-chain sample times the gain exceeds the
// threshold, and recovers in steps that depend on the gain reached. What is applied is that gain raised to an exponent,
// which makes a compressor of any ratio, and smoothed.
class CAgc : public AgcSettings {
public:
    virtual ~CAgc() = default;

    enum GateMode { kGateOpen, kGateSlow, kGateFrozen };

    void Apply(const AgcSettings& settings) { static_cast<AgcSettings&>(*this) = settings; }
    void SetSpeechMode(bool on) { speechMode_ = on; }

    // Without outputs only the gain is computed. Inputs, outputs and side chain may share buffers. A count of 0
    // side-chain channels means as many as there are audio channels. The side chain may be scaled as well, in place.
    void Process(const int32_t* const* inputs, int32_t* const* outputs, int32_t* const* sideChain, int channels,
                 int count, int sideChainChannels = 0, bool scaleSideChain = false);

    int32_t GetLastGain() const { return lastGain_; }  // before smoothing
    int32_t GetInverseGain() const { return inverseGain_; }
    int32_t GetMaximumOutputGain() const { return maximumOutputGain_; }
    void ResetGain() { gainState = lastGain_ = kUnityGain; }

    int32_t gainState = 8 * kUnityGain;
    int gateMode = kGateOpen;

private:
    struct Speed;
    Speed GetSpeed() const;
    void Release(const Speed& speed);
    bool IsOver(const int32_t* const* sideChain, int channels, int index, int32_t limit) const;
    int32_t NextOutputGain();

    int32_t lastGain_ = kUnityGain;
    int32_t inverseGain_ = kUnityGain;
    int32_t maximumOutputGain_ = kUnityGain;
    int32_t releaseCountdown_ = 0;
    int32_t smoothed1_ = kUnityGain;
    int32_t smoothed2_ = kUnityGain;
    bool speechMode_ = false;
};
