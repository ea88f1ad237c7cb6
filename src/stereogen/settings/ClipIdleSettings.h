#pragma once

// --- Idle: no program sets these, so their defaults hold ---
// Variants of the final clipper, with the values at which they leave it as it runs. IdleClip knows them all. Where the
// running clipper reads one it finds the variant off, for prepass_fade_mode and short_mask that is 1 and true.
struct ClipIdleSettings {
    // Outputs without a composite, where each channel is clipped by itself.
    int extra_passes = 6;         // less two
    float foldback_depth = 0.1f;  // of short runs
    bool skip_passes = false;

    // Low-band trials; only while there are no soft passes.
    bool trial_first = false;
    bool trial_first_full = false;  // two rounds of them
    bool trial_demod = false;       // when pre-emphasis is on
    bool trial_demod_full = false;  // two rounds then
    bool trial_oversample = true;

    // Other schedules
    bool composite_only = false;    // engines leave all clipping to the composite stage
    bool use_weights = true;        // off: late iterations clip no harder
    int iterations_unweighted = 8;  // then
    int tail_iterations = 15;       // without RF mask, the last ones that never clip at 4 times the rate
    bool extra_pass_on = false;     // allows extra_soft_passes, fades their bass too
    int extra_soft_passes = 0;
    float prepass_low_fade_hz = 80;
    int prepass_fade_mode = 1;  // 0 fixed edges, 1 per channel, 2 as composite, 3 by energy
    int band_limit_at_4x = 0;   // clip left and right once more at 4 times the rate
    float clip_level_4x = 1;

    // Four-band clip and pre-clip
    bool multiband_first = true;  // off: behind the pre-clip
    bool deep_bass_clip = false, deep_bass_clip_split_mode = false;
    float deep_bass_clip_low_hz = 0, deep_bass_clip_high_hz = 55, deep_bass_clip_level = 0.08f;
    int deep_bass_clip_passes = 1;
    bool bass_post_clip = false;
    float bass_post_clip_low_hz = 100, bass_post_clip_high_hz = 300, bass_post_clip_level = 0.88f;
    int bass_post_clip_passes = 1;
    bool skip_midbass_lows = true;
    float midbass_lows_level = 1;
    int midbass_lows_passes = 1;
    float mid_level = 1;
    bool mid_im_control = false;  // lower the mids when bass modulates them
    bool stop_high_band = true;   // off: the composite stage leaves the treble alone
    bool final_clip_plain = true, final_clip_oversampled = false;
    float segment_boost = 0;
    bool preclip_enabled = true;
    float threshold_scale = 1;
    float preclip_bias = 0, preclip_weight = 0;

    // For listening to a step alone
    bool preclip_only = false;
    bool output_difference = false;     // what the pre-clip changed
    bool multiband_difference = false;  // what the four-band clip changed

    // Allowed spectrum
    bool plain_masks = false;  // no allowance at all
    bool fine_frames = false;  // 128-sample clean-up frames instead of 256
    bool simple_frames = false;
    bool mask_spreading = false;
    float mask_gain_low = 0, mask_gain_mid = 0, mask_gain_high = 0;
    bool mask_high_offset_on = false;
    float mask_high_offset = 0;  // more allowance above 5 kHz
    float mask_high_floor = 1;   // its least share on sparse programme
    bool density_override = false;

    // Adaptive clipper
    float adaptive_attack_ms = 0.1f, adaptive_release_ms = 15, adaptive_slope = 3.5f;
    float adaptive_window = 4000, adaptive_offset = 0, adaptive_fall_ms = 60;

    // RF spectrum
    bool short_mask = true;    // off: 256-point frames instead of 128
    float mask_reference = 0;  // dB by which the whole mask is raised

    bool operator==(const ClipIdleSettings&) const = default;
};
