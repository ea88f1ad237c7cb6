#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// The tuning of the masks over frequency, at the resolution of a block or of its frames. All values are 1 or more.
class MaskWeights {
public:
    explicit MaskWeights(const ClipContext& context) : context_(context) {}

    BinArray edge;   // what the operator's High Frequency Edge allows
    BinArray curve;  // idle, and 1 throughout: from the settings mask_gain_ and mask_high_offset

    // high_offset_share is how much of mask_high_offset counts at this resolution.
    void update(const BlockFormat& format, float high_offset_share);

    // Takes the edge back at pure tones and between close ones, where distortion is easily heard. For whole blocks.
    void spare_tones(const float* magnitudes);

    bool has_edge() const { return has_edge_; }  // else it is 1 throughout

private:
    void update_curve(const BlockFormat& format, float high_offset_share);
    void measure_tonality(const float* magnitudes);

    const ClipContext& context_;
    bool has_edge_ = false;
    BinArray tonality_;
};
