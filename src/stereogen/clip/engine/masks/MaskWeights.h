#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// The tuning of the masks over frequency, at the resolution of a block or of its frames. All values are 1 or more.
class MaskWeights {
public:
    explicit MaskWeights(const ClipContext& context) : context_(context) {}

    BinArray curve;       // from the gains for low, mid and high
    BinArray multiplier;  // from the operator's emphasis curve

    // high_offset_share is how much of mask_high_offset counts at this resolution.
    void update(const BlockFormat& format, float high_offset_share);

    // Takes the multiplier back at pure tones and between close ones, where distortion is easily heard. For whole
    // blocks.
    void spare_tones(const float* magnitudes);

    bool has_emphasis() const { return has_emphasis_; }  // else the multiplier is 1 throughout

private:
    void measure_tonality(const float* magnitudes);

    const ClipContext& context_;
    bool has_emphasis_ = false;
    BinArray tonality_;
};
