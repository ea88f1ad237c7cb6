#include "stereogen/idle/clip/IdleClip.h"

#include <algorithm>
#include <utility>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"

namespace {

constexpr int kFirstTap = -2;

// Nothing may be added to the spectrum of the programme.
void take_all_allowance(ClipCoreSettings& settings) {
    settings.frame_stage_gain = settings.short_frame_stage_gain = 0;
    settings.mask_gain_low = settings.mask_gain_mid = settings.mask_gain_high = 0;
    settings.bass_shape_strength = settings.gap_gain_frames = settings.gap_gain_block = 0;
    settings.mask_high_offset_on = settings.high_frequency_edge_on = false;
    settings.density_on = settings.high_ratio_on = settings.mid_im_control = true;
    settings.mid_im_threshold = 1;
}

void reduce_effort(ClipCoreSettings& settings) {
    settings.light_mode = true;
    settings.soft_passes = std::min(settings.soft_passes, 3);
    settings.extra_passes = std::min(settings.extra_passes, 2);
    settings.extra_soft_passes = settings.warm_up_passes = 0;
    for (int* passes : {&settings.deep_bass_clip_passes, &settings.bass_post_clip_passes, &settings.bass_passes,
                        &settings.mid_passes, &settings.midbass_lows_passes}) {
        *passes = std::min(*passes, 1);
    }
    settings.final_clip_plain = true;
    settings.final_clip_oversampled = settings.stop_high_band = false;
}

}  // namespace

void IdleClip::multicore_process(const Run& run, float* rows) {
    const ChannelPair channels{rows, rows + ScratchPool::kRowFloats};
    shape_input(run.record, channels);
    begin_block(run);
    const bool engines_run = !run.encoder || !settings_.composite_only;
    const bool ended = engines_run && run_engines(run, channels);
    if (run.encoder && !ended) {
        for (ClipCore& engine : engines_) engine.settings.final_pass_boost = settings_.use_weights;
        idle_mpx_clipper_.process_block({run.record, run.memory, *run.encoder, run.assistant, observer}, channels,
                                        run.oversample);
    }
    if (stereo_limit && !run.encoder) {
        const ClipCore& left = engines_[0];
        difference_limiter_.process(
            {left.format(), *run.record.window_masks, left.settings.frame_order, stereo_limit_gain}, channels);
    }
    end_block(channels);
}

// Rounds of the low-band splice that the settings ask for.
int IdleClip::trial_mode() const {
    const bool for_emphasis = settings_.trial_demod && mode_enable;
    if (!settings_.trial_first && !for_emphasis) return 0;
    const bool twice_for_emphasis = settings_.trial_demod && settings_.trial_demod_full && full_passes;
    return twice_for_emphasis || (settings_.trial_first && settings_.trial_first_full) ? 2 : 1;
}

ClipCoreSettings IdleClip::idle_settings(bool composite) const {
    ClipCoreSettings settings = engine_settings(composite && !settings_.composite_only ? blend : 0, full_passes);
    settings.extra_soft_passes =
        settings.extra_pass_on ? std::min(settings.soft_passes, settings.extra_soft_passes) : 0;
    settings.crossfade_low_band = settings.extra_pass_on;
    settings.trial_mode = settings.soft_passes < 1 ? trial_mode() : 0;  // soft passes do the same job
    settings.trial_mode_alt = full_passes;

    settings.mask_variant = engine_flag;
    settings.frame_order = settings.fine_frames ? 7 : 8;
    settings.short_frame_passes = settings.fine_frames ? 20 : 2;
    settings.plain_magnitudes = settings.fine_frames;

    if (composite) {
        settings.stop_before_passes = true;
        settings.extra_passes = (settings.use_weights ? settings.iterations : settings.iterations_unweighted) - 2;
        if (stereo_limit) settings.tail_iterations = -1;
    }
    if (settings.plain_masks) take_all_allowance(settings);
    if (reduced) reduce_effort(settings);
    return settings;
}

void IdleClip::begin_block(const Run& run) {
    const bool composite = run.encoder != nullptr;
    ClipCoreSettings settings = idle_settings(composite);
    settings.final_pass_boost =
        std::exchange(*run.memory.final_pass_boost.visit(run.record.turn), composite && settings.use_weights);
    for (int c = 0; c < 2; ++c) {
        const bool unity = c == 1 && unity_ceiling_ch1;
        settings.ceiling_positive = unity ? 1 : ceiling_positive;
        settings.ceiling_negative = unity ? 1 : ceiling_negative;
        begin_engine(c, settings, run.record, run.memory);
        channel_clippers_[c].taps = {observer, c, &engines_[c]};
    }
}

// True when the block has ended with the engines' pre-clip, to be listened to.
bool IdleClip::run_engines(const Run& run, const ChannelPair& channels) {
    bool ended[2];
    run_both(run.assistant, [&](int c) {
        ended[c] = channel_clippers_[c].process_block(channels[c], channels[c], channels[c], run.oversample);
    });
    for (int tap = kFirstTap; observer && tap <= kTapPostClipDone; ++tap) {
        observer->on_tap_done({.engine = &engines_[0], .tap = tap});
    }
    return ended[0];
}
