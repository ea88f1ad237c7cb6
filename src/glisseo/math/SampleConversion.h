#pragma once

#include <algorithm>
#include <cstdint>

// Integer samples to floats and back. Going back truncates toward zero and saturates, so that an over stays an over
// instead of turning into a click of the other sign.
void IntToFloat(const int32_t* in, float* out, int count, float scale = 1);
void FloatToInt(const float* in, int32_t* out, int count, float scale = 1);

template <class Real>
int32_t SaturateToInt32(Real value) {
    if (value >= Real{2147483648.0}) return INT32_MAX;
    return value > Real{-2147483648.0} ? static_cast<int32_t>(value) : INT32_MIN;
}

constexpr int32_t ClampToInt32(int64_t value) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

// Saturates. The sum may go to the buffer of either term.
void AddSamples(const int32_t* first, const int32_t* second, int32_t* sum, int count);
