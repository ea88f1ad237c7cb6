#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

// x^(exponent / 4096) for gains in 1/131072 (0x20000 = 1.0) below 2^25. Between powers of two both the logarithm and
// the exponential are straight lines; the sound of the gain riders depends on exactly these steps.
constexpr int32_t FixedPower(int32_t x, int32_t exponent) {
    const int32_t high = x >> 15;
    const int32_t octave = high == 0 ? -4 : std::bit_width(static_cast<uint32_t>(high)) - 4;
    const int32_t logarithm = 4096 * octave + (x >> (octave + 6));
    const auto y =
        static_cast<int32_t>(static_cast<uint32_t>(exponent) * static_cast<uint32_t>(logarithm)) >> 12;  // may wrap
    const int32_t mantissa = ((y & 0xFFF) | 0x1000) << 16;
    const int32_t shift = 11 - (y >> 12);
    if (shift > 31) return 0;
    if (shift < 0) return INT32_MAX;  // a gain above 2^14
    return mantissa >> shift;
}

// Width setting in per cent: 100 at 0, four times as much for every 100 more.
inline float WidthCurve(float amount) {
    return 100 * std::pow(4.0f, amount / 100);
}
