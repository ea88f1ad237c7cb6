#include "stereogen/idle/clip/IdleBands.h"

#include <utility>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/Windows.h"
#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/encoder/StereoEncoder.h"

namespace {

constexpr int kShapeAsComposite = 2;  // of prepass_fade_mode
constexpr float kRoomBetweenSamples = 0.95f;

}  // namespace

IdleBands::IdleBands(const CompositeContext& context, CompositePasses& base, IdlePasses* passes, const ClipTaps& taps)
    : MultibandClipper(context, base), all_passes_(passes), taps_(taps) {
    for (ClipCore& core : context.cores) {
        lows_.push_back(std::make_unique<MidbassLowsClipper>(core.context(), core.masks));
        clippers_.push_back(std::make_unique<IdleCeilingClipper>(core.context()));
    }
}

void IdleBands::multiband_clip(bool final) {
    final_ = final;
    begin();
    clip_lower_bands(context_.cores[0].context().memory->mid_im_memory);
    if (settings().skip_passes) return sum_lower_bands();
    if (settings().stop_before_passes && settings().stop_high_band) return;
    clip_treble(final);
    end();
}

void IdleBands::process_stages(bool soften, Remembered<float>& mid_im_memory) {
    begin();
    if (settings().composite_only) clip_lower_bands(mid_im_memory);
    if (!settings().stop_high_band) return;  // the engines have done the rest
    clip_treble(soften);
    end();
}

void IdleBands::begin() {
    const ChannelPair channels = context_.pass_buffers(0);
    context_.for_channels(
        [&](ClipCore& core, int c) { std::copy_n(channels[c], core.format().size(), &input_[c][0]); });
    if (settings().deep_bass_clip) {
        clip_band_window({settings().deep_bass_clip_low_hz, settings().deep_bass_clip_high_hz,
                          settings().deep_bass_clip_split_mode, settings().deep_bass_clip_level,
                          settings().deep_bass_clip_passes, kTapDeepBassPasses, kTapDeepBassDone});
    }
    transform();
}

void IdleBands::end() {
    if (settings().bass_post_clip) {
        clip_band_window({settings().bass_post_clip_low_hz, settings().bass_post_clip_high_hz, false,
                          settings().bass_post_clip_level, settings().bass_post_clip_passes, kTapPostClipPasses,
                          kTapPostClipDone});
    }
    if (!settings().multiband_difference) return;
    const ChannelPair channels = context_.pass_buffers(0);
    context_.for_channels(
        [&](ClipCore& core, int c) { vec::subtract(channels[c], input_[c], channels[c], core.format().size()); });
}

void IdleBands::clip_lower_bands(Remembered<float>& mid_im_memory) {
    mid_im_memory_ = &mid_im_memory;
    // When no passes follow to clean up after a last clamp, one more round takes its place.
    const bool more_rounds = settings().skip_passes && !settings().adaptive_clip;
    const int rounds = settings().bass_passes + (more_rounds ? 1 : 0);
    if (settings().skip_bass_bands) {
        context_.for_channels([&](ClipCore& core, int c) { analyse_bass(core, spectra_[c]); });
    } else {
        first_tap_ = kTapBassPasses;
        clip_bass(rounds);
        show(kTapBassMerged, &ClipBands::bass);
        clip_midbass(std::min(settings().adaptive_clip ? 1 : more_rounds ? 3 : 2, rounds));
        show(kTapMidbassDone, &ClipBands::midbass);
    }
    if (settings().skip_passes) return;
    clip_mid(settings().light_mode ? 0 : settings().mid_passes);
    show(kTapMidClipped, &ClipBands::mid);
}

void IdleBands::sum_lower_bands() {
    context_.for_channels([&](ClipCore& core, int c) {
        band_fade(core.format(), spectra_[c], core.bands.mid, BandEdges::above(core.bands.mid_edge_hz(), 800));
        core.bands.sum_below_high(core.passes.pass_buffer(0));
    });
}

void IdleBands::clip_treble(bool soften) {
    const Band high = high_band(soften ? kRoomBetweenSamples : 1);
    cut_high();
    if (settings().prepass_fade_mode != 0) {
        shaping_ = true;
        shape_high(high, settings().light_mode ? 3 : 5);
        shaping_ = false;
    }
    show(kTapMidDone, &ClipBands::mid);
    taps_.show(kTapHighShaped, high.channels[0]);
    clamp_composite(high);
    if (settings().light_mode) {
        context_.for_channels([&](ClipCore& core, int c) {
            const BandEdges edges = BandEdges::above(core.bands.mid_edge_hz(), 1000);
            band_limit(core.format(), high.channels[c], high.channels[c], edges);
        });
    } else {
        clean_high(high);
    }
    taps_.show(kTapHighCleaned, high.channels[0]);
    if (!settings().light_mode && !settings().adaptive_clip) clamp_composite(high);
    for (const ClipTap tap : {kTapHighClipped, kTapHighDone}) taps_.show(tap, high.channels[0]);
    if (!settings().adaptive_clip) return join();
    sum_below_high();
    context_.for_channels([&](ClipCore& core, int c) {
        float* const block = core.passes.pass_buffer(0);
        vec::add(block, high.channels[c], block, core.format().size());
    });
}

void IdleBands::clip_band_window(const BandWindow& window) {
    const ChannelPair channels = context_.pass_buffers(0);
    const Band band{.channels = {window_[0], window_[1]}, .level = kClipFullScale * window.level};
    context_.for_channels([&](ClipCore& core, int c) {
        const BlockFormat& format = core.format();
        bool is_dc_only = false;
        if (window.squared_flank) {
            low_pass_squared(format, channels[c], window_[c], window.low_hz, window.high_hz);
        } else {
            is_dc_only = band_limit(format, channels[c], window_[c], BandEdges::below(window.low_hz, window.high_hz));
        }
        if (c == 0) window_dc_only_ = is_dc_only;  // the same for both, which run at once
        vec::subtract(channels[c], window_[c], channels[c], format.size());
    });
    first_tap_ = window.pass_tap;
    clip_in_rounds(band, settings().adaptive_clip && settings().skip_bass_bands ? 0 : window.passes);
    taps_.show(window.end_tap, window_[0]);
    context_.for_channels(
        [&](ClipCore& core, int c) { vec::add(channels[c], window_[c], channels[c], core.format().size()); });
}

bool IdleBands::is(const Band& band, BlockArray ClipBands::*member) const {
    return band.channels[0] == context_.cores[0].bands.*member;
}

void IdleBands::show(ClipTap tap, BlockArray ClipBands::*member) const {
    taps_.show(tap, context_.cores[0].bands.*member);
}

bool IdleBands::is_constant(const Band& band) const {
    return is(band, &ClipBands::bass) ? context_.cores[0].bass.bass_dc_only
                                      : band.channels[0] == window_[0] && window_dc_only_;
}

void IdleBands::analyse_bass(ClipCore& core, const float* spectrum) {
    core.bass.cut_midbass(spectrum);
    if (!settings().skip_midbass_lows) {
        lows_[&core - context_.cores.data()]->preclip_midbass_lows(core.bands.midbass, core.bass.room().plain_factor());
    }
    core.bass.analyse_bass();
}

void IdleBands::clip(const Band& band, const ClipRound& round) {
    round_ = round.iteration - 1;
    if (round_ == 0 && is(band, &ClipBands::bass)) show(kTapBassUnclipped, &ClipBands::bass);
    if (round_ == 0 && is(band, &ClipBands::midbass)) {
        show(kTapBassSplit, &ClipBands::bass);
        show(kTapMidbassSplit, &ClipBands::midbass);
    }
    if (settings().composite_only) {
        clip_composite(band, round);
    } else if (is_constant(band)) {
        clamp(band);
    } else {
        MultibandClipper::clip(band, round);
    }
    if (!is(band, &ClipBands::midbass)) taps_.show(first_tap_ + 2 * round_, band.channels[0]);
}

void IdleBands::clean(const Band& band) {
    MultibandClipper::clean(band);
    if (is(band, &ClipBands::mid)) {
        taps_.show(kTapMidPasses + mid_round_++, band.channels[0]);
    } else {
        const bool midbass = is(band, &ClipBands::midbass);
        taps_.show(midbass ? kTapMidbassPasses + round_ : first_tap_ + 2 * round_ + 1, band.channels[0]);
    }
}

void IdleBands::clamp(const Band& wanted) {
    Band band = wanted;
    const bool bass = is(band, &ClipBands::bass), midbass = is(band, &ClipBands::midbass);
    const bool mid = is(band, &ClipBands::mid);
    if (mid) band.level *= mid_level_;
    if (bass) show(kTapBassBeforeClamp, &ClipBands::bass);
    if (band.channels[0] == window_[0]) taps_.show(kTapLowBandBeforeClamp, window_[0]);

    const bool left_to_passes = settings().adaptive_clip || (settings().skip_passes && !mid);
    if (left_to_passes && (bass || midbass || mid)) {
        // nothing follows that could clean up after it, or the passes ride the gain
    } else if (all_passes_ &&
               (shaping_ ? settings().prepass_fade_mode == kShapeAsComposite : settings().composite_only)) {
        clamp_composite(band);
    } else if (is_constant(band)) {
        context_.for_channels([&](ClipCore& core, int c) {
            const float* const ceiling = band.ceilings[c] ? band.ceilings[c] : core.ceiling();
            clippers_[c]->clamp_or_dc(band.channels[c], ceiling, band.level, true);
        });
    } else if (!all_passes_ && band.channels == context_.pass_buffers(0)) {
        clamp_sum(band.channels, false);
    } else {
        MultibandClipper::clamp(band);
    }
    if (bass) show(kTapBassClamped, &ClipBands::bass);
    if (midbass) show(kTapMidbassClamped, &ClipBands::midbass);
}

// The composite has one ceiling for the bass: the mean of the channels'.
CompositePasses::Pass IdleBands::pass_over(const Band& band) {
    CompositePasses::Pass pass{.channels = band.channels, .level = band.level};
    if (!band.ceilings[0]) return pass;
    const BlockFormat& format = context_.format();
    for (int i = 0; i < format.size(); ++i) {
        bass_half_limits_[i] = bass_limits_[i] = (band.ceilings[0][i] + band.ceilings[1][i]) / 2;
    }
    fade_half_ends(bass_half_limits_, format.size(), format.order, context_.encoder->shapes_sidebands(), 1);
    pass.limits = bass_limits_;
    pass.half_limits = bass_half_limits_;
    return pass;
}

void IdleBands::clip_composite(const Band& band, const ClipRound& round) {
    CompositePasses::Pass pass = pass_over(band);
    pass.round = round.iteration;
    pass.progress = round.progress;
    all_passes_->clip_pass_x4(pass);
}

void IdleBands::clamp_composite(const Band& band) {
    if (all_passes_) return all_passes_->clip_pass_x4_rows4(pass_over(band));
    const bool high = band.channels[0] == context_.cores[0].bands.high;
    if (high && final_ && !settings().final_clip_plain) {
        clamp_at_4x(band.channels, kClipFullScale * settings().high_level);
    } else {
        MultibandClipper::clamp(band);
    }
}

void IdleBands::clamp_sum(const ChannelPair& sum, bool with_high) {
    if (all_passes_) {
        if (with_high && settings().final_clip_oversampled) return all_passes_->clip_pass_x16_rows16({.channels = sum});
        return clamp_composite({.channels = sum});
    }
    if (with_high && final_) {
        if (settings().final_clip_oversampled) return clamp_at_4x(sum, kClipFullScale);
        return MultibandClipper::clamp({.channels = sum});
    }
    context_.for_channels([&](ClipCore& core, int c) {
        clamp_1x(sum[c], core.ceiling(), core.format().size(), {kClipFullScale, kClipFullScale});
    });
}

void IdleBands::clamp_at_4x(const ChannelPair& channels, float level) {
    context_.for_channels([&](ClipCore& core, int c) {
        const int order = core.format().order;
        fft_upsample(channels[c], order, 4);
        clippers_[c]->clamp_4x(channels[c], core.ceiling(), level / 4);
        fft_downsample(channels[c], order, 4, false);
    });
}

// One measure for all channels, under the heavier of their bass loads. With mid_im_control the mids come down too.
void IdleBands::measure_intermodulation() {
    show(kTapMidUnclipped, &ClipBands::mid);
    mid_round_ = 0;
    mid_level_ = settings().mid_level;
    if (settings().adaptive_clip || (!settings().mid_im_control && settings().mid_im_threshold <= 1)) return;
    IntermodulationMeter::BassLoad load;
    for (const ClipCore& core : context_.cores) {
        const IntermodulationMeter::BassLoad own = core.intermodulation.bass_load();
        load = {std::max(load.mean, own.mean), std::max(load.peak, own.peak)};
    }
    IntermodulationSums sums;
    for (ClipCore& core : context_.cores) sums += core.intermodulation.measure(load);
    const float ratio = sums.ratio();
    for (ClipCore& core : context_.cores) core.masks.gains.yield_to_intermodulation(ratio);

    const float for_next_block = vec::bounded(1 - 0.4f * (ratio - 2.5f), 0.5f, 1);
    const auto turn = context_.cores[0].context().block_record->turn;
    const float from_last_block = std::exchange(*mid_im_memory_->visit(turn), for_next_block);
    if (!settings().mid_im_control) return;
    const float factor = std::max(from_last_block, vec::bounded(1 - (ratio - 6) / 6, 0.5f, 1));
    const float room_beside_bass = vec::unit(1 - load.peak / kClipFullScale);
    mid_level_ = std::min(mid_level_, std::max(mid_level_ * factor, room_beside_bass));
}
