#pragma once

#include "stereogen/clip/engine/masks/AllowedSpectrum.h"
#include "stereogen/clip/engine/masks/BassShape.h"
#include "stereogen/clip/engine/masks/GapFiller.h"
#include "stereogen/clip/engine/masks/MaskWeights.h"

// Derives the allowed spectrum from the block before clipping: its own magnitudes, raised where it masks more.
class MaskAnalyser {
public:
    MaskAnalyser(const ClipContext& context, AllowedSpectrum& masks);

    // The block's mask comes from the input, those of the frames from the clean reference.
    void analyse(const float* input, const float* reference);

    // Factor by which the block's mask was weighted, by bin; treble is the block's treble_dominance.
    float weight(int bin, float treble) const {
        return ((block_weights_.curve[bin] - 1) * treble + 1) * block_weights_.edge[bin];
    }

private:
    // What the whole block says about how much it can mask.
    struct Character {
        float treble;  // share of the weighting curves that applies
        float spread;  // strength with which peaks are widened and gaps filled
    };

    bool frames_wanted() const;
    Character analyse_whole_block(const float* input);
    float measure_density() const;
    void analyse_frames(const float* reference, FrameMasks& masks, float high_offset_share, Character character);
    void weight_frame(const BlockFormat& frame, float treble);
    void apply_edge(const BlockFormat& frame);
    void spread_frame(const BlockFormat& frame, float spread, float* mask) const;

    const ClipContext& context_;
    AllowedSpectrum& masks_;
    MaskWeights block_weights_, frame_weights_;
    BassShape bass_shape_;
    GapFiller gaps_;
    BlockArray spectrum_;
    BinArray magnitudes_;  // of the block or frame in hand
};
