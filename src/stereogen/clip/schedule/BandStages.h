#pragma once

#include "stereogen/clip/composite/CompositeContext.h"
#include "stereogen/clip/composite/CompositePasses.h"

// The four-band clip with the composite as its limit. Usually the engines have clipped the three lower bands, where
// left and right are much alike, and this adds the treble. With composite_only it does all four.
class BandStages {
public:
    BandStages(const CompositeContext& context, CompositePasses& passes) : context_(context), passes_(passes) {}

    // On the engines' pass buffer 0. Soften leaves room for the peaks between the samples.
    void process_stages(bool soften, Remembered<float>& mid_im_memory);

    // Clamps a band in each channel, or the composite made of it.
    void clamp(const CompositePasses::Pass& pass, bool per_channel);

private:
    // An extra clip of the lowest part of the whole block.
    struct BandWindow {
        float low_hz, high_hz;  // its falling flank
        bool squared_flank;
        float level;  // share of full scale
        int passes;
    };

    void clip_band_window(const BandWindow& window);
    void clip_in_rounds(CompositePasses::Pass pass, int rounds);
    void clip_bass();
    void clip_midbass();
    float choose_mid_level(Remembered<float>& mid_im_memory);
    void clip_mid(Remembered<float>& mid_im_memory);
    void clip_high(bool soften);
    void try_with_high(const ChannelPair& sum, const ChannelPair& change);
    void recombine();
    void clean(const ChannelPair& band);
    bool by_core() const { return !context_.settings().composite_only; }

    const CompositeContext& context_;
    CompositePasses& passes_;
    std::array<BlockArray, 2> spectra_, saved_input_, work_;
    BlockArray bass_limits_, bass_half_limits_;
};
