#include "stereogen/clip/schedule/BandStages.h"

#include <algorithm>

#include "stereogen/base/windows/Windows.h"
#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/clip/engine/masks/MaskLimit.h"
#include "stereogen/encoder/StereoEncoder.h"

namespace {

ClipBands& bands_of(ClipCore& core) {
    return core.multiband.bands;
}

template <class Array>
ChannelPair band_pair(const CompositeContext& context, Array ClipBands::*band) {
    return context.pair([band](ClipCore& core) -> float* { return bands_of(core).*band; });
}

}  // namespace

void BandStages::process_stages(bool soften, Remembered<float>& mid_im_memory) {
    const ClipCoreSettings& settings = context_.settings();
    const BlockFormat& format = context_.format();
    const ChannelPair channels = context_.pass_buffers(0);
    if (settings.multiband_difference) {
        for (int c = 0; c < 2; ++c) std::copy_n(channels[c], format.size(), &saved_input_[c][0]);
    }
    if (settings.deep_bass_clip) {
        clip_band_window({settings.deep_bass_clip_low_hz, settings.deep_bass_clip_high_hz,
                          settings.deep_bass_clip_split_mode, settings.deep_bass_clip_level,
                          settings.deep_bass_clip_passes});
    }
    for (int c = 0; c < 2; ++c) format.forward(channels[c], spectra_[c]);
    if (settings.composite_only) {
        clip_bass();
        clip_midbass();
        clip_mid(mid_im_memory);
    }
    if (!settings.stop_high_band) return;  // the engines have done the rest
    clip_high(soften);
    recombine();
    if (settings.bass_post_clip) {
        clip_band_window({settings.bass_post_clip_low_hz, settings.bass_post_clip_high_hz, false,
                          settings.bass_post_clip_level, settings.bass_post_clip_passes});
    }
    if (settings.multiband_difference) {
        for (int c = 0; c < 2; ++c) vec::subtract(channels[c], saved_input_[c], channels[c], format.size());
    }
}

void BandStages::clamp(const CompositePasses::Pass& pass, bool per_channel) {
    if (!per_channel) return passes_.clip_pass_x4_rows4(pass);
    for (int c = 0; c < 2; ++c) {
        context_.cores[c].clipper.clamp_or_dc(pass.channels[c], pass.limits ? pass.limits : context_.ceiling(),
                                              pass.level);
    }
}

void BandStages::clean(const ChannelPair& band) {
    context_.for_channels([&](ClipCore& core, int c) { core.masks.clean(band[c]); });
}

// Clips and cleans in turn, and ends with a clamp.
void BandStages::clip_in_rounds(CompositePasses::Pass pass, int rounds) {
    const float* const limits = pass.limits ? pass.limits : context_.ceiling();
    for (pass.round = 1; pass.round <= rounds; ++pass.round) {
        pass.progress = static_cast<float>(pass.round - 1) / static_cast<float>(std::max(1, rounds - 1));
        if (by_core()) {
            const ClipRound round{.iteration = pass.round, .progress = pass.progress};
            for (int c = 0; c < 2; ++c)
                context_.cores[c].clipper.clip_to_ceiling_1x(pass.channels[c], limits, pass.level, round);
        } else {
            passes_.clip_pass_x4(pass);
        }
        clean(pass.channels);
    }
    clamp(pass, by_core());
}

void BandStages::clip_band_window(const BandWindow& window) {
    const BlockFormat& format = context_.format();
    const ChannelPair channels = context_.pass_buffers(0), band{work_[0], work_[1]};
    for (int c = 0; c < 2; ++c) {
        if (window.squared_flank) {
            low_pass_squared(format, channels[c], band[c], window.low_hz, window.high_hz);
        } else {
            band_limit(format, channels[c], band[c], BandEdges::below(window.low_hz, window.high_hz));
        }
        vec::subtract(channels[c], band[c], channels[c], format.size());
    }
    clip_in_rounds({.channels = band, .level = kClipFullScale * window.level}, window.passes);
    for (int c = 0; c < 2; ++c) vec::add(channels[c], band[c], channels[c], format.size());
}

// The composite has one ceiling for the bass: the mean of the channels'.
void BandStages::clip_bass() {
    const ClipCoreSettings& settings = context_.settings();
    const BlockFormat& format = context_.format();
    context_.for_channels([&](ClipCore& core, int c) {
        core.multiband.bass.analyse_bass(spectra_[c]);
        if (settings.bass_peak_merge) bands_of(core).keep_unclipped_bass();
    });
    const ChannelPair ceilings =
        context_.pair([](ClipCore& core) -> float* { return core.multiband.bass.bass_clip_image; });
    for (int i = 0; i < format.size(); ++i)
        bass_half_limits_[i] = bass_limits_[i] = (ceilings[0][i] + ceilings[1][i]) / 2;
    fade_half_ends(bass_half_limits_, format.size(), format.order, context_.encoder->shapes_sidebands(), 1);

    clip_in_rounds(
        {.channels = band_pair(context_, &ClipBands::bass), .limits = bass_limits_, .half_limits = bass_half_limits_},
        settings.bass_passes);
    if (settings.bass_peak_merge) context_.for_channels([](ClipCore& core, int) { bands_of(core).merge_bass_peaks(); });
}

void BandStages::clip_midbass() {
    const ClipCoreSettings& settings = context_.settings();
    context_.for_channels([](ClipCore& core, int) { bands_of(core).move_bass_into_midbass(); });
    clip_in_rounds(
        {.channels = band_pair(context_, &ClipBands::midbass), .level = kClipFullScale * settings.midbass_level},
        std::min(settings.bass_passes, 2));
    context_.for_channels([](ClipCore& core, int) { bands_of(core).return_bass_from_midbass(); });
}

// One measure of the intermodulation for both channels, under the heavier of their bass loads.
float BandStages::choose_mid_level(Remembered<float>& mid_im_memory) {
    const ClipCoreSettings& settings = context_.settings();
    if (!settings.mid_im_control && settings.mid_im_threshold <= 1) return settings.mid_level;
    IntermodulationMeter& left = context_.cores[0].multiband.intermodulation;
    IntermodulationMeter& right = context_.cores[1].multiband.intermodulation;
    const IntermodulationMeter::BassLoad loads[] = {left.bass_load(), right.bass_load()};
    const IntermodulationMeter::BassLoad load{.mean = std::max(loads[0].mean, loads[1].mean),
                                              .peak = std::max(loads[0].peak, loads[1].peak)};
    IntermodulationSums sums = left.measure(load);
    sums += right.measure(load);
    for (ClipCore& core : context_.cores) core.masks.gains.yield_to_intermodulation(sums.ratio());
    return left.mid_level(sums.ratio(), load, mid_im_memory);
}

void BandStages::clip_mid(Remembered<float>& mid_im_memory) {
    const ChannelPair mid = band_pair(context_, &ClipBands::mid);
    context_.for_channels([&](ClipCore& core, int c) { bands_of(core).cut_mid(spectra_[c]); });
    const float level = kClipFullScale * choose_mid_level(mid_im_memory);
    context_.for_channels([](ClipCore& core, int) { bands_of(core).move_midbass_into_mid(); });
    for (int round = 0; round < context_.settings().mid_passes; ++round) {
        if (round > 0) clean(mid);
        clamp({.channels = mid, .level = level}, by_core());
    }
}

void BandStages::clip_high(bool soften) {
    constexpr int kShapeAsComposite = 2;  // of prepass_fade_mode
    const ClipCoreSettings& settings = context_.settings();
    const BlockFormat& format = context_.format();
    const CompositePasses::Pass pass{.channels = band_pair(context_, &ClipBands::high),
                                     .level = kClipFullScale * settings.high_level * (soften ? 0.95f : 1)};
    context_.for_channels([&](ClipCore& core, int c) { bands_of(core).cut_high(spectra_[c]); });
    if (settings.prepass_fade_mode != 0) {
        context_.for_channels([](ClipCore& core, int) { bands_of(core).keep_unclipped_high(); });
        for (int round = 0; round < bands_of(context_.cores[0]).high_rounds(); ++round) {
            clamp(pass, settings.prepass_fade_mode != kShapeAsComposite);
            context_.for_channels([round](ClipCore& core, int) { bands_of(core).restore_lower_highs(round); });
        }
    }
    passes_.clip_pass_x4_rows4(pass);
    context_.for_channels([&](ClipCore& core, int c) {
        float* const high = pass.channels[c];
        format.forward(high, high);
        limit_to_mask(high, core.masks.spectral_mask, format.bins(), 1, true);
        band_fade(format, high, high, BandEdges::above(bands_of(core).mid_edge_hz(), 1000));
    });
    passes_.clip_pass_x4_rows4(pass);
}

// Finds what the high band changes in the clipped sum of some other bands. The sum is left clipped.
void BandStages::try_with_high(const ChannelPair& sum, const ChannelPair& change) {
    const int size = context_.format().size();
    for (int c = 0; c < 2; ++c) vec::add(sum[c], bands_of(context_.cores[c]).high, change[c], size);
    if (context_.settings().final_clip_oversampled) {
        passes_.clip_pass_x16_rows16({.channels = change});
    } else {
        passes_.clip_pass_x4_rows4({.channels = change});
    }
    passes_.clip_pass_x4_rows4({.channels = sum});
    for (int c = 0; c < 2; ++c) vec::subtract(change[c], sum[c], change[c], size);
}

void BandStages::recombine() {
    const int size = context_.format().size();
    const ChannelPair channels = context_.pass_buffers(0), sum{work_[0], work_[1]};
    context_.for_channels([&](ClipCore& core, int c) {
        bands_of(core).split_bass_again();
        bands_of(core).sum_below_high(channels[c]);
    });
    float high_energy = 0, rest_energy = 0;
    for (int c = 0; c < 2; ++c) {
        high_energy += vec::energy(bands_of(context_.cores[c]).high, size);
        rest_energy += vec::energy(channels[c], size);
    }
    for (ClipCore& core : context_.cores) core.masks.gains.yield_to_dull_treble(high_energy, rest_energy);

    for (int c = 0; c < 2; ++c) std::copy_n(channels[c], size, sum[c]);
    try_with_high(sum, context_.pair([](ClipCore& core) -> float* { return core.multiband.combiner.high_with_bass; }));
    for (int c = 0; c < 2; ++c) bands_of(context_.cores[c]).sum_midbass_and_mid(sum[c]);
    try_with_high(sum,
                  context_.pair([](ClipCore& core) -> float* { return core.multiband.combiner.high_without_bass; }));

    clamp({.channels = channels, .level = kClipFullScale * context_.settings().midbass_level}, by_core());
    context_.for_channels(
        [&](ClipCore& core, int c) { core.multiband.combiner.combine_bands(spectra_[c], channels[c]); });
}
