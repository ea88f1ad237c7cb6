#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"
#include "stereogen/clip/engine/base/FrameGrid.h"

// Turns down single components that exceed full scale all by themselves, before they can drive everything else into
// the clipper. Three overlapping bands are clipped on trial, and only bins that are louder than a full-scale tone take
// their clipped value; all others stay as they are.
class PreClipper {
public:
    explicit PreClipper(const ClipContext& context);

    // Filled by split; the caller clips them before it mixes.
    BlockArray full;  // the whole block
    BlockArray low;   // below 5 kHz
    BlockArray mid;   // the same from 800 Hz up, fading in from mid_rise_hz

    void split(const float* block, float mid_rise_hz);

    // The mix runs frame by frame if preclip_frame_order is below the block's order, else on the whole block, whose
    // full scale is given by the sum of its ceiling.
    bool mixes_in_frames() const { return context_.settings.preclip_frame_order < context_.format.order; }
    void preclip_frames(float* block);
    void preclip_whole_block(float* block, float ceiling_sum);

    // By bin of the mix: the largest magnitude and the largest reduction so far, -1 before the first one.
    const float* preclip_peak() const { return peak_; }
    const float* preclip_peak_reduction() const { return peak_reduction_; }

private:
    void preclip_mix(const BlockFormat& format, float ceiling_sum);
    void pull_back(float* clipped, int begin, int end, float threshold);

    const ClipContext& context_;
    FrameGrid grid_;
    BlockArray spectrum_, full_spectrum_, low_spectrum_, mid_spectrum_, mixed_;
    BinArray magnitudes_, clipped_magnitudes_, peak_, peak_reduction_;
};
