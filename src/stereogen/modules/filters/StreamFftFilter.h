#pragma once

#include "stereogen/base/buffers/AlignedFloats.h"
#include "stereogen/modules/base/StGenModule.h"

// A band-pass with steep edges for one sample at a time. The output is the input delayed by one frame (8192 samples at
// order 13); the pass band has unit gain.
//
// The owner sets the edges and sample_rate before the first half frame is full and may change them at any time; they
// count from the next half frame on. Without a sample rate the output is silent.
class StreamFftFilter : public StGenModule {
public:
    explicit StreamFftFilter(int order = 13);

    float Process(float sample);

    float upper_edge_hz = 0;
    float lower_edge_hz = 0;

private:
    void ProcessFrame();

    int position_ = 0;       // in the current half frame
    AlignedFloats window_;   // sine: in and out it makes halves that add up to 1
    AlignedFloats input_;    // the last full half frame, then the current one
    AlignedFloats output_;   // one half frame
    AlignedFloats overlap_;  // second half of the last filtered frame
    AlignedFloats frame_;
};
