#pragma once

#include <memory>
#include <vector>

#include "stereogen/clip/schedule/MultibandClipper.h"
#include "stereogen/idle/clip/ClipProbe.h"
#include "stereogen/idle/clip/IdlePasses.h"
#include "stereogen/idle/clip/MidbassLowsClipper.h"

// The four-band clip with all the variants of ClipIdleSettings.
class IdleBands : public MultibandClipper {
public:
    // With passes the treble is held by the composite, and with composite_only all bands are; without, every channel
    // is clipped by itself.
    IdleBands(const CompositeContext& context, CompositePasses& base, IdlePasses* passes, const ClipTaps& taps);

    // For one engine. Final is set when oversampled passes follow. With stop_before_passes and stop_high_band the block
    // stays as it is, and the three lower bands are left ready for process_stages.
    void multiband_clip(bool final);

    // For both. Soften leaves room for the peaks between the samples.
    void process_stages(bool soften, Remembered<float>& mid_im_memory);

private:
    // An extra clip of the lowest part of the whole block.
    struct BandWindow {
        float low_hz, high_hz;  // its falling flank
        bool squared_flank;
        float level;  // share of full scale
        int passes;
        ClipTap pass_tap, end_tap;
    };

    void begin();
    void end();
    void clip_lower_bands(Remembered<float>& mid_im_memory);
    void sum_lower_bands();
    void clip_treble(bool soften);
    void clip_band_window(const BandWindow& window);

    void analyse_bass(ClipCore& core, const float* spectrum) override;
    void clip(const Band& band, const ClipRound& round) override;
    void clean(const Band& band) override;
    void clamp(const Band& band) override;
    void clamp_composite(const Band& band) override;
    void clamp_sum(const ChannelPair& sum, bool with_high) override;
    void measure_intermodulation() override;

    CompositePasses::Pass pass_over(const Band& band);
    void clip_composite(const Band& band, const ClipRound& round);
    void clamp_at_4x(const ChannelPair& channels, float level);
    bool is(const Band& band, BlockArray ClipBands::*member) const;
    bool is_constant(const Band& band) const;  // in very short blocks
    void show(ClipTap tap, BlockArray ClipBands::*member) const;
    const ClipCoreSettings& settings() const { return context_.settings(); }

    IdlePasses* const all_passes_;
    const ClipTaps& taps_;
    std::vector<std::unique_ptr<MidbassLowsClipper>> lows_;      // of each channel
    std::vector<std::unique_ptr<IdleCeilingClipper>> clippers_;  // likewise
    std::array<BlockArray, 2> input_, window_;
    BlockArray bass_limits_, bass_half_limits_;

    // Of the block.
    bool final_ = false;
    Remembered<float>* mid_im_memory_ = nullptr;
    float mid_level_ = 1;
    bool shaping_ = false;  // the high band
    bool window_dc_only_ = false;
    int first_tap_ = 0, round_ = 0, mid_round_ = 0;
};
