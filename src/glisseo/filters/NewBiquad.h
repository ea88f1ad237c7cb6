#pragma once

#include "glisseo/filters/BiquadCascade.h"

// One band's filter of the low-latency crossover. Silent until it is loaded.
class CNewBiquad {
public:
    virtual ~CNewBiquad() = default;

    // order / 2 sections, which start at rest.
    void Load(const BiquadRow* denominators, const BiquadRow* numerators, double gain, int order);
    void SetGain(double gain) { outputGain_ = static_cast<float>(gain) * sectionGain_; }
    void Process(const float* in, float* out, int samples) { cascade_.Process(in, out, samples, outputGain_); }

private:
    CBiquadCascade cascade_;
    float outputGain_ = 0;
    float sectionGain_ = 0;  // of all sections together
};
