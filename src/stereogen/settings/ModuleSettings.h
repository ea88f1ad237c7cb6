#pragma once

#include "stereogen/settings/EqCurve.h"

// Settings of the generator's modules. The chain owns them; modules only read them.

struct EmphasisSettings {
    int mode = 0;  // 0: 50 us, 1: 75 us, else none
    bool equaliser_on = false;
    EqCurve curve{12, -1};  // grid kind, selection of the smaller value
};

struct PhaseRotatorSettings {
    bool on = false;
    float low_hz = 700;       // no rotation below
    float high_hz = 1400;     // width of the transition
    float amount = 4;         // half of the final rotation, in half-cycles
    float smoothing = 0.98f;  // across bins, below 1
};

// Low-pass record of the chain and settings of a band filter.
struct BandFilterSettings {
    bool hp_diff_listen = false;  // output what the high-pass removes
    bool lp_diff_listen = false;  // output what the low-pass removes
    float cut_off_hz = 20000;     // 100000 means none
    float alt1_hz = 15500;        // used for a composite output; set-up: 16400
    bool alt1_valid = true;
    float alt2_hz = 4500;  // used for the alternative output
    bool alt2_valid = true;
    float taper_start_hz = -1;  // negative: automatic, 215 Hz below the cut-off
    bool brick_wall = false;
    float high_pass_hz = 30;
    bool hp_on = false;
    bool exact_bin = false;     // edge at the truncated bin
    bool one_bin_lower = true;  // with exact_bin
    bool half_bin_edge = true;  // edge half a bin lower
};

struct BassSettings {
    bool on = false;
    bool second_stage = false;
    float level = 140;  // percent of full scale
    float boost = 0;    // 0 off, 100 full
};

// Stereo image before the final clipper.
struct MultipathSettings {
    bool align_allowed = false;  // delay alignment needs this, align_on and max_offset
    bool active = false;         // group is in use; read by the block set-up only
    bool late = false;           // second flag of the block set-up
    bool diff_out = false;       // output what the module changes
    float phase_blend = 1;       // 1: phases unchanged
    float level_spread = 1;      // factor on level differences
    float rotation = 0;          // of the right channel, in half-turns
    float coherence_floor = 1;   // 1: no coherence table
    float blend_limit = 1;       // below 0.999 the phase blend is active
    float width = 0;             // -1 narrow, 1 wide
    bool phase_ramp_low = false;
    bool mono_low = false;      // mono below mono_frequency
    float mono_frequency = 70;  // Hz
    float max_offset = 60;      // largest delay, 3.344 us each
    float align_speed = 0.2f;
    bool align_on = true;
    bool features_on = true;               // phase blend, level spread, width and rotation
    float table_start = 0, table_end = 0;  // coherence table ramp, Hz
    bool equalize = false;                 // both channels take the larger magnitude
    int mode = 0;                          // preset of the gains: 0 neutral, 1 mono, 2 coherent
};

struct CompositeSettings {
    bool on = false;          // peak limiter behind the clipper; set-up: on
    bool diff_out = false;    // output what it removes
    float frequency_hz = 50;  // below 100 it runs twice
};

// Power budget of the composite over 60 seconds.
struct MpxPowerSettings {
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
};

struct TestSignalSettings {
    float cal_phase[19] = {};  // half-cycles, 20 Hz to 57 kHz
    float cal_gain[19] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
    int tone_index = 0;
    int routing = 0;  // 0: no calibration tone
    int waveform = 0;
    bool osc_on = false;
    float osc_freq = 400;  // Hz
};
