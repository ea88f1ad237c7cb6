#pragma once

// What the processing chain does with a block. Derived from the settings when the block is handed over.
struct ChainSwitches {
    bool deemph_on = false;  // for programme with pre-emphasis; no setting

    float input_gain = 1;
    bool phase_rotator_on = false;  // before the dynamics
    bool rotator_late_on = false;   // behind them
    bool pre_filter_on = false;

    // The low-pass: the main one, or an alternative that goes first.
    bool lowpass_on = false;
    bool lowpass_alt1_on = false, lowpass_alt2_on = false;
    bool lowpass_copy_on = false;               // keep the unprocessed block for a clean-up
    bool copy_triggers = false;                 // the same for other reasons
    bool lp_slope_a = true, lp_slope_c = true;  // slope of the 30 Hz high-pass
    bool lp_copy_filter_on = false;             // second low-pass
    bool lp_copy_filter_direct = false;         // it runs before the dynamics, unless the bass is protected
    bool end_filter_on = false;                 // low-pass behind the clipper

    bool bs412_on = false, bs412_variant = false;  // power limiter; the variant minds pre-emphasis
    float bs412_composite_share = 1;
    bool bass_protect_on = false;
    float bass_protect_drive = 0;  // gain into the clipper, less 1

    // Emphasis filters: as in the settings, 75 us with a shelf, or a time constant of their own.
    bool eq_bypass_mode = false;  // as in the settings: a receiver takes the pre-emphasis back
    bool eq_mode_b = false;       // shelf
    bool eq_mode_a = false;       // own time constant
    float eq_hold = 15;           // us
    bool eq_sum_on = false;
    bool side_eq_on = false;  // before the clipper
    bool alt_eq_on = false;   // around the clipper only
    float alt_eq_hold = 0;    // us
    bool cl_eq_on = false;    // de-emphasis before the clipper, without an alternative low-pass; no setting
    float cl_eq_param = 0;    // us

    bool stereo_pre_on = false;                               // stereo image for an output without composite
    bool stereo_pre_copy = false, stereo_pre_nocopy = false;  // it is cleaned up with the first and without the second
    bool multipath_pre_on = false;                            // stereo image by the operator's settings
    bool multipath_on = false;                          // switches the final clipper on; nothing to do with multipath
    float multipath_gain = 1;                           // gain at the final clipper's input
    bool ms_sum_diff_on = false, ms_double_on = false;  // left/right output: clip as sum and difference

    bool clip_composite_on = false;    // the clipper works oversampled
    bool clip_composite_mode = false;  // the composite is clipped as a whole
    bool clip_multicore_on = false;
    bool clip_trim_a = false;        // full form with RF mask
    bool clip_trim_b = false;        // there is pre-emphasis
    bool clip_drive = false;         // limit DC too
    float clip_hold = 1;             // clip level, of full scale; below 1 it leaves room for pilot and RDS
    float clip_reference = 0;        // amplitude of pilot and RDS together
    float wl = 1, wr = 1;            // ceilings of positive and negative peaks
    bool level_module_lock = false;  // less effort in the clipper

    bool composite_on = false;       // switches the peak limiter behind the clipper on
    bool composite_shaping = false;  // the peak limiter looks between the samples
    float composite_mix = 0;         // share of pilot and RDS
    bool composite_pre_gain_on = false;
    float composite_pre_gain = 1;

    float output_gain = 1;
    bool output_filter_on = false, output_filter_keep_dry = false;

    bool operator==(const ChainSwitches&) const = default;
};
