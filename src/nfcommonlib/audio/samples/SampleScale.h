#pragma once

#include <algorithm>
#include <cstdint>

// Integer audio travels in 32-bit words that hold 16-bit or 24-bit values; peaks may go far above full scale.
constexpr float SampleFullScale(bool is24Bit) {
    return is24Bit ? 8388608.0f : 32768.0f;
}

// Towards zero, and no further than a 32-bit word reaches. What is not a number gives the lowest value.
constexpr int32_t SaturateToSample(float value) {
    constexpr float kLargest = 2147483520.0f;  // the last float below 2^31
    return static_cast<int32_t>(std::min(kLargest, std::max(-kLargest, value)));
}
