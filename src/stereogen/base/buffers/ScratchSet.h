#pragma once

#include <complex>

#include "stereogen/base/buffers/AlignedFloats.h"

// Work memory of one processing thread, shared by all modules that run on it. Its contents are valid only inside one
// module operation.
class ScratchSet {
public:
    static constexpr int kFrameSamples = 66048;  // complex: left + j right
    static constexpr int kWorkFloats = 65552;    // a spectrum of 65,536 points and slack

    ScratchSet();

    std::complex<float>* frame_buffer() const;
    float* work_a() const { return memory_.data() + 2 * kFrameSamples; }
    float* work_b() const { return work_a() + kWorkFloats; }

private:
    AlignedFloats memory_;
};
