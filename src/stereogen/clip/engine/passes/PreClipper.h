#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"
#include "stereogen/clip/engine/base/FrameGrid.h"
#include "stereogen/clip/engine/clippers/CeilingClipper.h"

// Turns down single components that exceed full scale all by themselves, before they can drive everything else into
// the clipper. Three overlapping bands are clipped on trial, and only bins that are louder than a full-scale tone take
// their clipped value; all others stay as they are.
class PreClipper {
public:
    PreClipper(const ClipContext& context, const CeilingClipper& clipper);

    // Filled by split.
    BlockArray full;  // the whole block
    BlockArray low;   // below 5 kHz
    BlockArray mid;   // the same from 800 Hz up, fading in from mid_rise_hz

    // The steps in their order.
    void split(const float* block, float mid_rise_hz);
    void clip_bands();
    void preclip_frames(float* block);

    // --- Idle: no program switches these on ---
    bool keeps_peaks = false;
    // With it, by bin of the mix: the largest magnitude and the largest reduction so far, -1 before the first one.
    const float* preclip_peak() const { return peak_; }
    const float* preclip_peak_reduction() const { return peak_reduction_; }

    // With a preclip_frame_order as long as the block the mix runs at once; full scale is the sum of the ceiling.
    bool mixes_in_frames() const { return context_.settings.preclip_frame_order < context_.format.order; }
    void preclip_whole_block(float* block, float ceiling_sum);

private:
    void preclip_mix(const BlockFormat& format, float ceiling_sum);
    void keep_peaks(int bins);
    void pull_back(float* clipped, int begin, int end, float threshold);

    const ClipContext& context_;
    const CeilingClipper& clipper_;
    FrameGrid grid_;
    BlockArray spectrum_, full_spectrum_, low_spectrum_, mid_spectrum_, mixed_;
    BinArray magnitudes_, clipped_magnitudes_, peak_, peak_reduction_;
};
