#pragma once

#include <cstdint>

// Gains of the level stages have 17 fractional bits, exponents 12.
inline constexpr int32_t kUnityGain = 0x20000;
inline constexpr int32_t kUnityExponent = 4096;

// Toward zero. What doesn't fit becomes the nearest value that does; a plain cast would turn an over into a full-scale
// value of the other sign.
constexpr int32_t TruncateToInt32(double value) {
    if (value >= 2147483647.0) return INT32_MAX;
    if (value > -2147483648.0) return static_cast<int32_t>(value);
    return INT32_MIN;
}

// Exponent that turns a gain of infinite ratio into one of this ratio. Negative ratios mean infinite.
int32_t RatioExponent(double ratio);

// Conversions that the level-processing stages share: from the small integers of settings to coefficients, and from
// gains and levels to the words that meters carry.
class CCommonCoreFunctions {
public:
    virtual ~CCommonCoreFunctions() = default;

    // Step sizes for each sample.
    int32_t AttackToCoef(uint8_t index) const;
    int32_t ReleaseToCoef(uint8_t index) const;
    int32_t AttackToCoefFine(int16_t index) const;
    int32_t ReleaseToCoefFine(int16_t index) const;

    static float PercentToRatio(uint8_t percent);  // -1 is infinite

    static int32_t GainToAttenWord(int32_t gain);
    // 1024 steps a dB and 64000 at the reference.
    static int32_t LevelToLogWord80(int32_t level, float reference);
    // 819.2 steps a dB and 64000 at four times the reference.
    static int32_t LevelToLogWord64(int32_t level, float reference);
    static int32_t LevelToCentiDb(int32_t level, float reference);
    static double SafeLog10(double value);  // not below -6

    static void PeakHoldU16(uint16_t& hold, uint16_t value);
    static void PeakHoldS16(int16_t& hold, int16_t value);
    static uint16_t ClampU16(int32_t value);
    static uint8_t ClampU8(int32_t value);

    float rateFactor = 1;  // 44100 / sample rate
};
