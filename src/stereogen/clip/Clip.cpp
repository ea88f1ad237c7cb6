#include "stereogen/clip/Clip.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/FrameworkWorkerRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"

namespace {

constexpr float kLargestOutput = 400000, kLargestCleaned = 4e8f;
constexpr int kLeastOrderForFrames = 10;
constexpr int kFirstTap = -2;

void silence_bad_samples(float* channel, int size, float largest) {
    for (int i = 0; i < size; ++i) channel[i] = std::abs(channel[i]) < largest ? channel[i] : 0;
}

// Pilot and RDS take their share of the composite's ceiling first.
void leave_room_in_the_bass(ClipCoreSettings& settings, float share) {
    for (float* level : {&settings.protection_threshold, &settings.clip_threshold, &settings.punch_threshold,
                         &settings.midbass_level}) {
        *level *= 1 - share;
    }
}

// Nothing may be added to the spectrum of the programme.
void take_all_allowance(ClipCoreSettings& settings) {
    settings.frame_stage_gain = settings.short_frame_stage_gain = 0;
    settings.mask_gain_low = settings.mask_gain_mid = settings.mask_gain_high = 0;
    settings.bass_shape_strength = settings.gap_gain_frames = settings.gap_gain_block = 0;
    settings.mask_high_offset_on = settings.mask_emphasis_on = false;
    settings.density_on = settings.high_ratio_on = settings.mid_im_control = true;
    settings.mid_im_threshold = 1;
}

void reduce_effort(ClipCoreSettings& settings) {
    settings.light_mode = true;
    settings.pre_passes = std::min(settings.pre_passes, 3);
    settings.extra_passes = std::min(settings.extra_passes, 2);
    settings.extra_pre_passes = 0;
    for (int* passes : {&settings.deep_bass_clip_passes, &settings.bass_post_clip_passes, &settings.bass_passes,
                        &settings.mid_passes, &settings.midbass_lows_passes}) {
        *passes = std::min(*passes, 1);
    }
    settings.final_clip_plain = true;
    settings.final_clip_oversampled = settings.stop_high_band = false;
}

}  // namespace

void Clip::multicore_process(const Run& run, float* rows) {
    const ChannelPair channels{rows, rows + ScratchPool::kRowFloats};
    update_curves(run.record);
    tone_.shape(settings_, {run.record.fft_order, run.record.sample_rate}, run.record.window_masks->window,
                weighting_.gains(), channels);
    begin_block(run);

    const bool engines_run = !run.encoder || !settings_.composite_only;
    const bool ended = engines_run && run_engines(run, channels);
    if (run.encoder && !ended) {
        for (ClipCore& engine : engines_) engine.settings.final_pass_boost = settings_.use_weights;
        mpx_clipper_.process_block({run.record, run.memory, *run.encoder, run.assistant, observer}, channels,
                                   run.oversample);
    }
    for (ClipCore& engine : engines_) engine.end_block();

    const ClipCore& left = engines_[0];
    if (stereo_limit && !run.encoder) {
        difference_limiter_.process(
            {left.format(), *run.record.window_masks, left.settings.frame_order, stereo_limit_gain}, channels);
    }
    for (float* channel : channels) silence_bad_samples(channel, left.format().size(), kLargestOutput);
    keep_statistics();
}

void Clip::update_curves(const ChainBlockRecord& block) {
    emphasis_.mode = emphasis_mode;
    weighting_.sample_rate = block.sample_rate;
    weighting_.set_fft_order(block.fft_order);
    weighting_.weighting_on = weighting_.presence_on = weighting_.lowcut_on = weighting_.lowcut_steep = true;
    weighting_.divide_by_emphasis = emphasis_divide;
    weighting_.compute_response();

    const int size = 1 << block.fft_order;
    if (!settings_.high_frequency_edge.evaluate(block.sample_rate, size, curve_, true, curve_cache_)) return;
    for (int k = 0; k < size / 2; ++k) curve_[k] = std::max(0.0f, std::pow(10.0f, 0.05f * curve_[k]) - 1);
    curve_[size / 2] = curve_[size / 2 - 1];
}

// Rounds of the low-band splice that the settings ask for.
int Clip::trial_mode() const {
    const bool for_emphasis = settings_.trial_demod && mode_enable;
    if (!settings_.trial_first && !for_emphasis) return 0;
    const bool twice_for_emphasis = settings_.trial_demod && settings_.trial_demod_full && full_passes;
    return twice_for_emphasis || (settings_.trial_first && settings_.trial_first_full) ? 2 : 1;
}

ClipCoreSettings Clip::engine_settings(bool composite) const {
    ClipCoreSettings settings{settings_};
    if (!full_passes) settings.pre_passes = (settings.pre_passes + 1) / 2;
    settings.extra_pre_passes = settings.extra_pass_on ? std::min(settings.pre_passes, settings.extra_pre_passes) : 0;
    settings.crossfade_low_band = settings.extra_pass_on;
    settings.trial_mode = settings.pre_passes < 1 ? trial_mode() : 0;  // soft passes do the same job
    settings.trial_mode_alt = full_passes;

    settings.mask_variant = engine_flag;
    settings.frame_order = settings.fine_frames ? 7 : 8;
    settings.short_frame_passes = settings.fine_frames ? 20 : 2;
    settings.plain_magnitudes = settings.fine_frames;
    settings.top_frequency_on = top_frequency_on;
    settings.top_frequency = static_cast<int>(top_frequency);
    settings.mid_im_threshold = settings.bass_protection_on ? std::max(1.0f, settings.im_threshold) : 1;
    settings.preclip_threshold = settings.clip_level * settings.threshold_scale;

    if (composite) {
        settings.stop_before_passes = true;
        settings.extra_passes = settings.use_weights ? settings.composite_passes : settings.composite_passes_unweighted;
        if (stereo_limit) settings.tail_iterations = -1;
        if (!settings.composite_only) leave_room_in_the_bass(settings, blend);
    }
    if (settings.plain_masks) take_all_allowance(settings);
    if (reduced) reduce_effort(settings);
    return settings;
}

void Clip::begin_block(const Run& run) {
    const bool composite = run.encoder != nullptr;
    ClipCoreSettings settings = engine_settings(composite);
    settings.final_pass_boost =
        std::exchange(*run.memory.final_pass_boost.visit(run.record.turn), composite && settings.use_weights);
    for (int c = 0; c < 2; ++c) {
        const bool unity = c == 1 && unity_ceiling_ch1;
        settings.ceiling_positive = unity ? 1 : ceiling_positive;
        settings.ceiling_negative = unity ? 1 : ceiling_negative;
        engines_[c].settings = settings;
        engines_[c].begin_block({.record = run.record,
                                 .memory = run.memory.channels[c],
                                 .emphasis_curve = curve_,
                                 .blend_weights = weighting_.gains(),
                                 .observer = observer,
                                 .channel = c});
    }
}

// True when the block has ended with the engines' pre-clip, to be listened to.
bool Clip::run_engines(const Run& run, const ChannelPair& channels) {
    bool ended[2];
    run_both(run.assistant, [&](int c) {
        ended[c] = engines_[c].process_block(channels[c], channels[c], channels[c], run.oversample);
    });
    for (int tap = kFirstTap; observer && tap <= kTapPostClipDone; ++tap) {
        observer->on_tap_done({.engine = &engines_[0], .tap = tap});
    }
    return ended[0];
}

void Clip::keep_statistics() {
    for (int c = 0; c < 2; ++c) {
        const BassAnalyser& bass = engines_[c].multiband.bass;
        const bool restart = std::exchange(stat_restart[c], false);
        stat_low[c] = restart ? bass.bass_clip_factor : std::min(stat_low[c], bass.bass_clip_factor);
        stat_high[c] = restart ? bass.bass_clip_factor_lifted : std::max(stat_high[c], bass.bass_clip_factor_lifted);
        stat_shown[c] = engines_[c].output_level_ratio();
    }
}

void Clip::spectral_pass(const ChainBlockRecord& block, float* audio, const float* reference,
                         const ReferenceLimiter::Options& options) {
    if (block.fft_order < kLeastOrderForFrames) return;
    const BlockFormat format{block.fft_order, block.sample_rate};
    for (const int row : {0, ScratchPool::kRowFloats}) {
        reference_limiter_.spectral_limit_long(format, audio + row, reference + row, options);
        silence_bad_samples(audio + row, format.size(), kLargestCleaned);
    }
}
