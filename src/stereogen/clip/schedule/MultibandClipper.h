#pragma once

#include "stereogen/clip/composite/CompositeContext.h"
#include "stereogen/clip/composite/CompositePasses.h"

// Clips four bands of a block each on its own, from the bass up, and joins them again. The sum still has peaks, but the
// bass no longer drives the rest into the clipper.
//
// In the three lower bands left and right are much alike, and each channel is clipped by itself. The treble, and the
// treble on top of the others, have the composite as their limit.
//
// Quiet programme does not pass exactly: the bands ring into the outermost samples of the block, where the ceiling is
// all but zero, and the clean-up spreads that cut over the block. With strong bass the change is about -58 dB.
class MultibandClipper {
public:
    MultibandClipper(const CompositeContext& context, CompositePasses& passes) : context_(context), passes_(passes) {}
    virtual ~MultibandClipper() = default;

    void process_stages();  // on the engines' pass buffer 0

protected:
    // The same band of all channels.
    struct Band {
        ChannelPair channels;
        float level = kClipFullScale;
        ChannelPair ceilings{};  // by sample; null stands for the block's
    };

    void transform();
    void clip_bass(int rounds);
    void clip_midbass(int rounds);
    void clip_mid(int rounds);
    void cut_high();
    void shape_high(const Band& high, int rounds);
    void clean_high(const Band& high);
    void sum_below_high();  // into pass buffer 0
    void join();

    void clip_in_rounds(const Band& band, int rounds);
    Band band(BlockArray ClipBands::*member, float level = kClipFullScale) const;
    Band high_band(float level) const;

    // How the bands are brought under their ceilings. IdleBands has other ways.
    virtual void analyse_bass(ClipCore& core, const float* spectrum);
    virtual void clip(const Band& band, const ClipRound& round);  // before a clean-up
    virtual void clean(const Band& band);
    virtual void clamp(const Band& band);
    virtual void clamp_composite(const Band& band);
    virtual void clamp_sum(const ChannelPair& sum, bool with_high);
    virtual void measure_intermodulation();

    const CompositeContext& context_;
    CompositePasses& passes_;
    std::array<BlockArray, 2> spectra_;  // of the block before it was split

private:
    void limit_high(const Band& high);
    void try_with_high(const ChannelPair& sum, const ChannelPair& change);

    std::array<BlockArray, 2> sum_;
};
