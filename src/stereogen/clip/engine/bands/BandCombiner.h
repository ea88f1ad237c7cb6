#pragma once

#include "stereogen/clip/engine/bands/ClipBands.h"
#include "stereogen/clip/engine/bands/SegmentLimiter.h"
#include "stereogen/clip/engine/masks/Maskers.h"

// Last step of a four-band clip. Treble that rides on a clipped sum presses the bass down; a small part of that is put
// into the block beforehand, which makes room for the treble. The caller first clips the sums on trial.
class BandCombiner {
public:
    BandCombiner(const ClipContext& context, ClipBands& bands, SegmentLimiter& segments, Maskers& maskers)
        : context_(context), bands_(bands), segments_(segments), maskers_(maskers) {}

    // What the high band changes in the clipped sum of the other bands, and in that of mid-bass and mid alone. The
    // caller fills them; combine_bands uses them up.
    OversampledArray high_with_bass, high_without_bass;

    // Spectrum is that of the block before it was split. Block holds the clipped sum of the three lower bands, and
    // gets the result.
    void combine_bands(const float* spectrum, float* block);

private:
    void make_bass_correction(float* clipped_sum);
    void add_bass_to_treble(const float* lower_bands, float* treble) const;

    const ClipContext& context_;
    ClipBands& bands_;
    SegmentLimiter& segments_;
    Maskers& maskers_;
    BlockArray treble_lows_, correction_, deep_correction_;
};
