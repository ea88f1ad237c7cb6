#pragma once

#include <cstdint>

// Integer samples to floats and back. Going back truncates toward zero and saturates, so that an over stays an over
// instead of turning into a click of the other sign.
void IntToFloat(const int32_t* in, float* out, int count, float scale = 1);
void FloatToInt(const float* in, int32_t* out, int count, float scale = 1);

inline int32_t SaturateToInt32(float value) {
    if (value >= 2147483648.0f) return INT32_MAX;
    return value > -2147483648.0f ? static_cast<int32_t>(value) : INT32_MIN;
}
