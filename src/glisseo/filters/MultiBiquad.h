#pragma once

#include <cstdint>

#include "glisseo/filters/BiquadCascade.h"

// Cascade of second-order sections on integer or float samples. Copies until it is loaded.
class CMultiBiquad {
public:
    // order / 2 sections, which start at rest.
    void Load(const BiquadRow* denominators, const BiquadRow* numerators, double outputGain, int order);

    // In and out may be the same. Integers are truncated toward zero.
    void Process(const int32_t* in, int32_t* out, int samples);
    void ProcessFloat(const float* in, float* out, int samples) { cascade_.Process(in, out, samples, outputGain_); }

private:
    CBiquadCascade cascade_;
    float outputGain_ = 1;
};
