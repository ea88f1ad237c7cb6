#pragma once

// --- Idle: no program switches these on ---
//
// What IdleChain does with a block, by the order of its steps. Derived from the settings when the block is handed over.
struct ChainSwitches {
    bool de_emphasis = false;  // of programme that comes with pre-emphasis; no setting
    bool rotate_before_dynamics = false, rotate_behind_dynamics = false;
    bool pre_filter = false;

    float low_pass_hz = 100000;   // 100000: none
    bool output_low_pass = true;  // it is that of the kind of output, not the main one
    bool second_low_pass = false;
    bool clean_up_low_pass = true;  // what processing adds to the spectrum is taken out behind a low-pass
    bool clean_up = true;           // and behind other stages

    bool limit_power = false;
    bool power_minds_emphasis = false;
    float programme_share = 1;  // of the composite; the rest belongs to pilot and subcarriers
    bool protect_bass = false;

    // Emphasis: that of receivers, which take it back; 75 us with a shelf; or a time constant of its own.
    bool emphasis = false;
    bool receiver_emphasis = false, shelf_emphasis = false, own_emphasis = false;
    bool clipper_emphasis = false;     // around the clipper only
    float clipper_de_emphasis_us = 0;  // before the clipper; no setting

    bool early_image = false, clean_early_image = false;
    bool image = false;
    float drive = 1;  // gain at the clipper's input

    bool composite = false;           // the composite is clipped as a whole
    bool left_right = false;          // the output is left and right
    bool sum_and_difference = false;  // which are clipped as sum and difference too
    bool assist_threads = false;
    bool oversample_clipper = true, oversample_peaks = true;
    bool rf_mask = false;
    bool clip_dc = false;
    float clip_level = 1;  // of full scale; below 1 it leaves room for pilot and RDS
    float carriers = 0;    // amplitude of pilot and RDS together
    float ceiling_positive = 1, ceiling_negative = 1;
    float peak_gain = 1;  // before the peak limiter; 1 without its own make-up

    float output_gain = 1;
    bool output_filter = false, keep_dry = false;

    bool operator==(const ChainSwitches&) const = default;
};
