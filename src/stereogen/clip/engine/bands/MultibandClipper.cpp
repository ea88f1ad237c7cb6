#include "stereogen/clip/engine/bands/MultibandClipper.h"

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/clip/engine/masks/MaskLimit.h"

MultibandClipper::MultibandClipper(const ClipContext& context, CeilingClipper& clipper, AllowedSpectrum& masks,
                                   SegmentLimiter& segments, Maskers& maskers)
    : bands(context),
      bass(context, clipper, masks, bands),
      intermodulation(context, clipper, bands),
      combiner(context, bands, segments, maskers),
      context_(context),
      clipper_(clipper),
      masks_(masks) {}

void MultibandClipper::multiband_clip(float* block, bool final) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    if (settings.multiband_difference) std::copy_n(block, format.size(), &input_[0]);
    if (settings.deep_bass_clip) {
        clip_band_stage(block, {settings.deep_bass_clip_low_hz, settings.deep_bass_clip_high_hz,
                                settings.deep_bass_clip_split_mode, settings.deep_bass_clip_level,
                                settings.deep_bass_clip_passes, kTapDeepBassPasses, kTapDeepBassDone});
    }
    format.forward(block, spectrum_);
    bass.analyse_bass(spectrum_);
    if (!settings.skip_bass_bands) {
        clip_bass();
        clip_midbass();
    }
    if (settings.skip_passes) {
        band_fade(format, spectrum_, bands.mid, BandEdges::above(bands.mid_edge_hz(), 800));
        bands.sum_below_high(block);
        return;
    }
    clip_mid();
    if (settings.stop_before_passes && settings.stop_high_band) return;
    clip_high(final);
    recombine(block, final);
    if (settings.bass_post_clip) {
        clip_band_stage(block, {settings.bass_post_clip_low_hz, settings.bass_post_clip_high_hz, false,
                                settings.bass_post_clip_level, settings.bass_post_clip_passes, kTapPostClipPasses,
                                kTapPostClipDone});
    }
    if (settings.multiband_difference) vec::subtract(block, input_, block, format.size());
}

void MultibandClipper::clip_in_rounds(float* band, const float* ceiling, float level, int rounds, bool dc_form,
                                      ClipTap tap) {
    for (int round = 0; round < rounds; ++round) {
        const float progress = static_cast<float>(round) / static_cast<float>(std::max(1, rounds - 1));
        clipper_.clip_to_ceiling_1x(band, ceiling, level,
                                    {.iteration = round + 1, .progress = progress, .dc_form = dc_form});
        context_.tap(tap + 2 * round, band);
        masks_.clean(band);
        context_.tap(tap + 2 * round + 1, band);
    }
}

void MultibandClipper::clip_band_stage(float* block, const LowBandStage& stage) {
    const BlockFormat& format = context_.format;
    bool dc_only = false;
    if (stage.squared_flank) {
        low_pass_squared(format, block, work_, stage.low_hz, stage.high_hz);
    } else {
        dc_only = band_limit(format, block, work_, BandEdges::below(stage.low_hz, stage.high_hz));
    }
    vec::subtract(block, work_, block, format.size());
    const float level = kClipFullScale * stage.level;
    const bool clamp_only = context_.settings.adaptive_clip && context_.settings.skip_bass_bands;
    clip_in_rounds(work_, context_.ceiling, level, clamp_only ? 0 : stage.passes, dc_only, stage.pass_tap);
    context_.tap(kTapLowBandBeforeClamp, work_);
    clipper_.clamp_or_dc(work_, context_.ceiling, level, dc_only);
    context_.tap(stage.end_tap, work_);
    vec::add(block, work_, block, format.size());
}

// When no passes follow to clean up after a last clamp, one more round takes its place.
int MultibandClipper::bass_rounds() const {
    const ClipCoreSettings& settings = context_.settings;
    return settings.bass_passes + (settings.skip_passes && !settings.adaptive_clip ? 1 : 0);
}

void MultibandClipper::clip_bass() {
    const ClipCoreSettings& settings = context_.settings;
    if (settings.bass_peak_merge) bands.keep_unclipped_bass();
    context_.tap(kTapBassUnclipped, bands.bass);
    clip_in_rounds(bands.bass, bass.bass_clip_image, kClipFullScale, bass_rounds(), bass.bass_dc_only, kTapBassPasses);
    context_.tap(kTapBassBeforeClamp, bands.bass);
    if (!settings.skip_passes && !settings.adaptive_clip) {
        clipper_.clamp_or_dc(bands.bass, bass.bass_clip_image, kClipFullScale, bass.bass_dc_only);
    }
    context_.tap(kTapBassClamped, bands.bass);
    if (!settings.bass_peak_merge) return;
    bands.merge_bass_peaks();
    context_.tap(kTapBassMerged, bands.bass);
}

void MultibandClipper::clip_midbass() {
    const ClipCoreSettings& settings = context_.settings;
    bands.move_bass_into_midbass();
    context_.tap(kTapBassSplit, bands.bass);
    context_.tap(kTapMidbassSplit, bands.midbass);
    const float level = kClipFullScale * settings.midbass_level;
    const int most_rounds = settings.adaptive_clip ? 1 : settings.skip_passes ? 3 : 2;
    for (int round = 0; round < std::min(most_rounds, bass_rounds()); ++round) {
        clipper_.clip_to_ceiling_1x(bands.midbass, context_.ceiling, level,
                                    {.iteration = round + 1, .progress = static_cast<float>(round)});
        masks_.clean(bands.midbass);
        context_.tap(kTapMidbassPasses + round, bands.midbass);
    }
    if (!settings.skip_passes && !settings.adaptive_clip) clipper_.clamp_or_dc(bands.midbass, context_.ceiling, level);
    context_.tap(kTapMidbassClamped, bands.midbass);
    bands.return_bass_from_midbass();
    context_.tap(kTapMidbassDone, bands.midbass);
}

float MultibandClipper::choose_mid_level() {
    const ClipCoreSettings& settings = context_.settings;
    if (settings.adaptive_clip || (!settings.mid_im_control && settings.mid_im_threshold <= 1)) {
        return settings.mid_level;
    }
    const IntermodulationMeter::BassLoad load = intermodulation.bass_load();
    const float ratio = intermodulation.measure(load).ratio();
    masks_.gains.yield_to_intermodulation(ratio);
    return intermodulation.mid_level(ratio, load, context_.memory->mid_im_memory);
}

void MultibandClipper::clip_mid() {
    const ClipCoreSettings& settings = context_.settings;
    bands.cut_mid(spectrum_);
    context_.tap(kTapMidUnclipped, bands.mid);
    const float level = kClipFullScale * choose_mid_level();
    bands.move_midbass_into_mid();
    context_.tap(kTapMidbassBelowMid, bands.midbass);
    context_.tap(kTapMidSplit, bands.mid);
    for (int round = 0; round < (settings.light_mode ? 0 : settings.mid_passes); ++round) {
        if (round > 0) {
            masks_.clean(bands.mid);
            context_.tap(kTapMidPasses + round - 1, bands.mid);
        }
        if (!settings.adaptive_clip) clipper_.clamp_or_dc(bands.mid, context_.ceiling, level);
    }
    context_.tap(kTapMidClipped, bands.mid);
}

void MultibandClipper::clamp(float* signal, float level, bool oversampled) {
    if (!oversampled) return clipper_.clamp_or_dc(signal, context_.ceiling, level);
    fft_upsample(signal, context_.format.order, 4);
    clipper_.clamp_4x(signal, context_.ceiling, level / 4);
    fft_downsample(signal, context_.format.order, 4, false);
}

void MultibandClipper::clip_high(bool final) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    const float full_level = kClipFullScale * settings.high_level;
    const float plain_level = final ? 0.95f * full_level : full_level;  // leaves room for peaks between the samples
    bands.cut_high(spectrum_);
    if (settings.prepass_fade_mode != 0) {
        bands.keep_unclipped_high();
        for (int round = 0; round < bands.high_rounds(); ++round) {
            clamp(bands.high, plain_level, false);
            bands.restore_lower_highs(round);
        }
    }
    context_.tap(kTapMidDone, bands.mid);
    context_.tap(kTapHighShaped, bands.high);

    const bool oversampled = final && !settings.final_clip_plain;
    const float level = oversampled ? full_level : plain_level;
    clamp(bands.high, level, oversampled);
    format.forward(bands.high, bands.high);
    if (!settings.light_mode) limit_to_mask(bands.high, masks_.spectral_mask, format.bins(), 1, true);
    band_fade(format, bands.high, bands.high, BandEdges::above(bands.mid_edge_hz(), 1000));
    context_.tap(kTapHighCleaned, bands.high);
    if (!settings.light_mode && !settings.adaptive_clip) clamp(bands.high, level, oversampled);
    context_.tap(kTapHighClipped, bands.high);
}

void MultibandClipper::recombine(float* block, bool final) {
    const ClipCoreSettings& settings = context_.settings;
    const int size = context_.format.size();
    bands.split_bass_again();
    context_.tap(kTapHighDone, bands.high);
    bands.sum_below_high(block);
    masks_.gains.yield_to_dull_treble(vec::energy(bands.high, size), vec::energy(block, size));
    if (settings.adaptive_clip) return vec::add(block, bands.high, block, size);

    // Leaves the sum clipped, and in `change` what the high band would have changed in it.
    const auto try_with_high = [&](float* sum, float* change) {
        constexpr ClipLimits kFullScale{kClipFullScale, kClipFullScale};
        vec::add(sum, bands.high, change, size);
        if (final) {
            clamp(change, kClipFullScale, settings.final_clip_oversampled);
        } else {
            clamp_1x(change, context_.ceiling, size, kFullScale);
        }
        clamp_1x(sum, context_.ceiling, size, kFullScale);
        vec::subtract(change, sum, change, size);
    };
    try_with_high(block, combiner.high_with_bass);
    bands.sum_midbass_and_mid(work_);
    try_with_high(work_, combiner.high_without_bass);
    combiner.combine_bands(spectrum_, block);
}
