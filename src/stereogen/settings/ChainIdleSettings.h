#pragma once

#include <memory>

#include "stereogen/settings/ModuleSettings.h"

// --- Idle: no program switches these on ---
//
// Settings of stages that lie in idle/. The defaults are what the product runs with; a block for which one of them
// differs goes through IdleChain.

struct MultibandSettings;

struct PhaseRotatorSettings {
    bool on = false;
    bool before_dynamics = true;
    float low_hz = 700;       // no rotation below
    float high_hz = 1400;     // width of the transition
    float amount = 4;         // half of the final rotation, in half-cycles
    float smoothing = 0.98f;  // across bins, below 1

    bool operator==(const PhaseRotatorSettings&) const = default;
};

// Which low-pass filters the programme. The product's is that for composites.
struct LowPassSettings {
    float composite_hz = 16400, left_right_hz = 4500;
    bool composite_valid = true, left_right_valid = true;
    bool main_on = false;  // where neither of these counts
    float main_hz = 20000;
    bool pre_filter_on = true;  // with the main low-pass
    float high_pass_hz = 30;
    bool hear_removed_bass = false, hear_removed_treble = false;

    // A second one, with a high-pass, beside the main low-pass.
    bool second_on = true;
    bool second_first = false;                        // it runs before the dynamics, unless the bass is protected
    bool half_bin_edge = true, one_bin_lower = true;  // slopes of the high-passes
    enum CleanUp { kLongFrames, kAlways, kNever };    // what processing adds to the spectrum is taken out
    CleanUp clean_up = kLongFrames;

    bool operator==(const LowPassSettings&) const = default;
};

struct BassSettings {
    bool on = false;
    bool second_stage = false;
    float level = 140;  // percent of full scale
    float boost = 0;    // 0 off, 100 full

    bool operator==(const BassSettings&) const = default;
};

// Stereo image before the final clipper.
struct MultipathSettings {
    bool on = false;            // besides phase correction
    bool active = false;        // the image of an output without composite is shaped, and cleaned up
    bool late = false;          // it isn't cleaned up after all
    bool diff_out = false;      // output what the module changes
    float phase_blend = 1;      // 1: phases unchanged
    float level_spread = 1;     // factor on level differences
    float rotation = 0;         // of the right channel, in half-turns
    float coherence_floor = 1;  // 1: no coherence table
    float blend_limit = 1;      // below 0.999 the phase blend is active
    float width = 0;            // -1 narrow, 1 wide
    bool phase_ramp_low = false;
    bool mono_low = false;                 // mono below mono_frequency
    float mono_frequency = 70;             // Hz
    bool features_on = true;               // phase blend, level spread, width and rotation
    float table_start = 0, table_end = 0;  // coherence table ramp, Hz
    bool equalize = false;                 // both channels take the larger magnitude
    int mode = 0;                          // preset of the gains: 0 neutral, 1 mono, 2 coherent

    bool operator==(const MultipathSettings&) const = default;
};

// The peak limiter behind the clipper.
struct CompositeSettings {
    bool on = true;
    bool diff_out = false;    // output what it removes
    float frequency_hz = 50;  // below 100 it runs twice
    float gain = 1;           // before it, when the composite isn't clipped; counts above 1.01

    bool operator==(const CompositeSettings&) const = default;
};

// Power budget of the composite over 60 seconds. The engine's own limiter stands before the generator.
struct MpxPowerSettings {
    bool on = false;
    bool final_flag = false;  // long-term gain rises slowly
    float rise = 0.15f;       // width of the target search
    float level = 75;         // read by the chain for its make-up gain
    float input_gain = 1;     // doubled on the way in; the limiter's cap of 0.5 undoes it
    float mix = 0;            // share of the unweighted signal
    float headroom_exponent = 2.75f;
    float limiter_recovery = 0.000022565f;  // per sample at 44.1 kHz
    float limiter_reduction = 0.000252777f;
    float limiter_ceiling_factor = 1.5f;
    bool use_chain_filter = false;      // plain low cut instead of the loudness weighting
    float reference = 5869.854f;        // rms of a tone of 19 kHz deviation, sample units
    float threshold_scale = 5869.854f;  // the programme's share of it
    float final_drive = 1;
    float preemph_threshold = 1;
    float weighted_threshold = 1;
    float output_rate = 192000;  // Hz; follows the delivered stream

    bool operator==(const MpxPowerSettings&) const = default;
};

struct TestSignalSettings {
    bool on = false;           // test signals and response correction at the output
    float cal_phase[19] = {};  // half-cycles, 20 Hz to 57 kHz
    float cal_gain[19] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
    int tone_index = 0;
    int routing = 0;  // 0: no calibration tone
    int waveform = 0;
    bool osc_on = false;
    float osc_freq = 400;  // Hz

    bool operator==(const TestSignalSettings&) const = default;
};

// Outputs other than a composite that is clipped as a whole.
struct OutputKindSettings {
    bool composite = true;
    bool pilot = true;
    bool clip_composite = true;     // not only left and right
    bool always_composite = false;  // treat the output as one also without pilot and RDS
    bool rds_in_pilot_share = false;
    bool mask_left_right = false;  // keep to the RF mask also when only left and right are clipped
    bool short_rf_mask = false;
    bool sideband_shaping_on = false;
    int sideband_shaping = 3;  // 4 single sideband, else vestigial

    bool left_right = false;         // instead of a composite
    float left_right_level = 0.91f;  // clip level without composite
    bool shelf_emphasis = false;     // pre-emphasis with a shelf
    bool keep_emphasis = true;       // leave it in the output
    bool clip_sum_and_difference = true;
    bool early_image = true;  // shape the stereo image first

    // One polarity may go further than the other, and the output gain makes room for that.
    bool uneven_peaks = false, uneven_composite = false;
    bool headroom_below = false;  // else above
    float headroom = 1.25f, headroom_gain = 0.5f;

    // Emphasis of an output without composite, inside the clipper, and behind everything; 0 is none.
    float own_emphasis_us = 0, clipper_emphasis_us = 0, output_emphasis_us = 0;
    bool analogue_emphasis = false;  // an output filter turns phases too

    // Subcarriers: only their share of the composite is kept free.
    bool subcarriers_on = false;
    float subcarrier_levels[2] = {};  // percent

    bool operator==(const OutputKindSettings&) const = default;
};

struct ChainIdleSettings {
    OutputKindSettings output_kind;
    PhaseRotatorSettings rotator;
    LowPassSettings lowpass;
    BassSettings bass;
    MultipathSettings multipath;
    CompositeSettings composite;
    MpxPowerSettings mpx_power;
    TestSignalSettings test_signal;
    EmphasisSettings output_filter, deemphasis, output_stage;

    bool clipper_on = true;
    bool assist_threads = false;    // the channels of a block are clipped on two threads
    bool oversample_always = true;  // clip and limit peaks oversampled, also without a composite
    bool clip_dc = false, clip_left_right_dc = false;
    bool less_effort = false;                               // in the clipper
    bool without_rf_mask = false;                           // with less_effort
    float input_gain = 1, clipper_gain = 1, feed_gain = 1;  // the last: of the frames that the feed gets back
    float clipper_drive = 1, composite_drive = 1;

    int frame_order = 12;          // frames of 2^n samples
    bool lower_chain_rate = true;  // the chain runs at the rate that the bandwidth needs, not at the input's
    bool follow_low_pass = false;  // that bandwidth is the low-pass's, else the next
    float bandwidth_hz = 19200;

    // Too large to be copied for each block, so copies share it, and an edit makes a new one.
    const MultibandSettings& multiband() const;
    MultibandSettings& edit_multiband();  // valid until these settings are copied

    bool operator==(const ChainIdleSettings&) const = default;

private:
    std::shared_ptr<const MultibandSettings> multiband_;  // null: the defaults
};
