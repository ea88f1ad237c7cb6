#pragma once

#include "stereogen/settings/EqCurve.h"

// Settings of the final clipper. Clip copies them into its two engines and its composite clipper at
// the start of every block, so a change is heard one block later and never within one.
// Levels are factors of full scale.
struct GeneratorClipSettings {
    // on the way in
    bool keep_highs = true;  // off: they give way while the programme is over the ceiling (operator)
    float mid_push = 0;      // extra gain of the mids, as a share (operator)

    // schedule
    int extra_passes = 6;               // passes without composite stage, less two
    int composite_passes = 6;           // iterations with composite stage, less two
    int composite_passes_weighted = 6;  // the same with use_weights
    bool use_weights = true;            // late iterations clip harder
    int pre_passes = 1;                 // soft passes before the first iteration
    bool extra_pass_on = false;         // allows extra_pre_passes, fades their bass too
    int extra_pre_passes = 0;
    int tail_iterations = 15;  // last ones that never clip at 4 times the rate
    float low_high_ratio = 4;  // level of the soft passes, by bass against treble
    float prepass_low_fade_hz = 80;
    int prepass_fade_mode = 1;  // 0 fixed edges, 1 per channel, 2 as composite, 3 by energy
    bool skip_passes = false;
    bool composite_only = false;    // engines leave all clipping to the composite stage
    bool trial_first = false;       // low-band trials; only while there are no soft passes
    bool trial_first_full = false;  // two rounds of them
    bool trial_demod = false;       // trials when pre-emphasis is on
    bool trial_demod_full = false;  // two rounds then
    bool fine_frames = false;       // 128-sample clean-up frames instead of 256

    // clean-up against the allowed spectrum
    bool fine_hops = true;                // dense short frames
    bool low_order_frames = true;         // short frames from order 10 up, else 11
    float frame_stage_gain = 0.2f;        // allowance of the short frames
    float short_frame_stage_gain = 0.2f;  // allowance of the 1024-point frames
    bool mask_spreading = false;
    float foldback_depth = 0.1f;
    int highs_split_passes = 3;   // early passes that clip above 5 kHz apart
    bool blend_previous = false;  // give the mids back after the soft passes (operator)

    // allowed spectrum
    bool plain_masks = false;  // no allowance at all
    float mask_gain_low = 0, mask_gain_mid = 0, mask_gain_high = 0;
    bool mask_high_offset_on = false;
    float mask_high_offset = 0;    // more allowance above 5 kHz
    float mask_high_floor = 1;     // its least share on sparse programme
    EqCurve hf_edge{12, -2, 64};   // allowance in dB over frequency (operator)
    bool mask_emphasis_on = true;  // use hf_edge
    float tonality_depth = 1;      // 1: none of it next to pure tones (operator)
    float tonality_base = 1.27f;
    float tonal_band_hz = 384;
    float tonal_band_ratio = 0.5f;
    bool density_on = true;  // less allowance for sparse treble
    bool density_override = false;
    bool high_ratio_on = true;  // less allowance when bass dominates
    float harmonic_carry = 1;
    float harmonic_strength = 1;         // odd harmonics of the bass that may stay (operator)
    float harmonic_corner_hz = 150;      // (operator)
    float gap_scale = 1, gap_blend = 0;  // filling of spectral gaps
    float gap_gain_frames = 1, gap_gain_block = 1;
    float gap_floor_reduction = 1;
    bool simple_frames = false;
    float mask_reach = 4;           // half-width of the neighbour test, bins
    float high_bass_share = 0.05f;  // bass made by clipped treble, of the other bands
    float peak_decay = 0.3f;
    float segment_boost = 0;

    // pre-clip in three bands
    bool preclip_enabled = true;
    int preclip_frame_order = 8;
    float clip_level = 1;
    float threshold_scale = 1;
    float preclip_offset = 0.25f, preclip_bias = 0, preclip_weight = 0;
    bool preclip_only = false;       // output the pre-clip (test)
    bool output_difference = false;  // output what it changed (test)

    // four-band clip
    bool multiband_pass = true;         // bass intermodulation protection (operator)
    bool multiband_first = true;        // before the pre-clip
    bool multiband_difference = false;  // output what it changed (test)
    bool deep_bass_clip = false, deep_bass_clip_split_mode = false;
    float deep_bass_clip_low_hz = 0, deep_bass_clip_high_hz = 55, deep_bass_clip_level = 0.08f;
    int deep_bass_clip_passes = 1;
    bool bass_post_clip = false;
    float bass_post_clip_low_hz = 100, bass_post_clip_high_hz = 300, bass_post_clip_level = 0.88f;
    int bass_post_clip_passes = 1;
    int bass_passes = 4, mid_passes = 3;
    bool bass_peak_merge = true;  // keep unclipped bass above the split
    float bass_split_low_hz = 80, bass_split_high_hz = 220;
    float mid_level = 1, high_level = 2.4f;
    bool mid_im_control = false;  // lower the mids when bass modulates them
    float im_threshold = 1.5f;    // allowance that intermodulation takes back; 1 none
    bool stop_high_band = true;   // the composite stage clips the treble
    bool final_clip_plain = true, final_clip_oversampled = false;

    // bass ceiling
    float bass_mid_weight = 1, bass_high_weight = 0.5f;
    float bass_factor_min = 0.71f;  // lowest ceiling of the bass (operator)
    float bass_factor_max = 0.91f;  // highest (operator)
    float bass_segment_weight = 0.75f;
    bool deep_bass_peak_check = true;
    bool skip_midbass_lows = true;
    float midbass_lows_level = 1;
    int midbass_lows_passes = 1;
    float bass_lookahead_time = 0.04f;  // seconds a bass hit may exceed the ceiling (operator)
    float bass_lift_limit = 1;          // how far (operator)
    float bass_release_rate = 5;        // halvings per second
    float bass_lift_slope = 0.5f;

    // adaptive clipper; never armed
    float adaptive_attack_ms = 0.1f, adaptive_release_ms = 15, adaptive_slope = 3.5f;
    float adaptive_window = 4000, adaptive_offset = 0, adaptive_fall_ms = 60;

    // composite and RF
    int band_limit_at_4x = 0;  // clip left and right once more at 4 times the rate
    float clip_level_4x = 1;
    bool trial_oversample = true;
    float mask_reference = 0;     // dB; below 0 the RF mask is stricter
    int mask_schedule = 3;        // 0 to 3: how many iterations measure
    bool short_mask = true;       // 128-point RF frames instead of 256
    float far_mask_level = 40;    // dB from 152.5 kHz off the carrier
    float clip_strength = 0.95f;  // part of an overlapped frame that is limited
    float slew_floor = 0.25f, slew_exponent = 1, slew_speed = 1;
    bool chain_end_limiter = false;   // RF limiter behind the clipper (operator)
    bool composite_rotation = false;  // use the quadrature component (operator)
    int warm_up_passes = 2;
    float quadrature_limit = 0;  // of full composite; from 0.707 up unlimited (operator)
};
