#pragma once

#include <cstdint>

// Samples times a gain of their own each (2^17 is 1), rounded down and saturated. In and out may be the same.
void ApplyGainCurve(const int32_t* in, const int32_t* gains, int32_t* out, int count);
