#pragma once

#include "stereogen/clip/engine/bands/BandCombiner.h"
#include "stereogen/clip/engine/bands/BassAnalyser.h"
#include "stereogen/clip/engine/bands/IntermodulationMeter.h"

// Clips four bands of a block each on its own, from the bass up, and adds them again. The sum still has peaks, but the
// bass no longer drives the rest into the clipper.
//
// Quiet programme does not pass exactly: the bands ring into the outermost samples of the block, where the ceiling is
// all but zero, and the clean-up spreads that cut over the block. With strong bass the change is about -58 dB.
class MultibandClipper {
public:
    MultibandClipper(const ClipContext& context, CeilingClipper& clipper, AllowedSpectrum& masks,
                     SegmentLimiter& segments, Maskers& maskers);

    // Final is set when oversampled passes follow. With stop_before_passes and stop_high_band the block stays as it
    // is, and the three lower bands are left ready for the composite clipper.
    void multiband_clip(float* block, bool final);

    // The composite clipper runs the same steps with clips of its own between them.
    ClipBands bands;
    BassAnalyser bass;
    IntermodulationMeter intermodulation;
    BandCombiner combiner;

private:
    // An extra clip of the lowest part of the whole block.
    struct LowBandStage {
        float low_hz, high_hz;  // its falling flank
        bool squared_flank;
        float level;  // share of full scale
        int passes;
        ClipTap pass_tap, end_tap;
    };

    void clip_band_stage(float* block, const LowBandStage& stage);
    void clip_in_rounds(float* band, const float* ceiling, float level, int rounds, bool dc_form, ClipTap tap);
    void clip_bass();
    void clip_midbass();
    float choose_mid_level();
    void clip_mid();
    void clip_high(bool final);
    void clamp(float* signal, float level, bool oversampled);
    void recombine(float* block, bool final);
    int bass_rounds() const;

    const ClipContext& context_;
    CeilingClipper& clipper_;
    AllowedSpectrum& masks_;
    BlockArray spectrum_, input_, work_;
};
