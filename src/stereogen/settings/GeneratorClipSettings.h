#pragma once

#include "stereogen/settings/ClipIdleSettings.h"
#include "stereogen/settings/EqCurve.h"

// Settings of the final clipper. Clip copies them into its two engines at the start of every block, so a change is
// heard one block later and never within one. Levels are factors of full scale.
struct GeneratorClipSettings : ClipIdleSettings {
    // By the operator, under the names of the controls.
    bool sparkling_highs = true;  // off: the highs give way while the programme is over the ceiling
    bool phat_mids = false;       // drives the mids harder, and lets high_frequency_edge count beside pure tones
    bool prioritize_mids = false;
    EqCurve high_frequency_edge{-2, 64};  // distortion that is allowed on top, in dB over frequency
    bool bass_protection_on = true;       // the bands are clipped apart; the next four act only then
    float protection_threshold = 0.71f;   // lowest ceiling of the bass, beside loud mids
    float clip_threshold = 0.91f;         // its highest
    float punch_threshold = 1;            // how far a new bass hit may go
    float punch_duration = 0.04f;         // for so many seconds
    float bass_shape_strength = 1;        // odd harmonics of the bass that may stay
    float bass_shape_frequency = 150;     // Hz; up to here, and fading out an octave above
    float allow_quadrature = 0;           // share of the full composite; from 0.707 up unlimited
    bool rf_bandwidth_control = false;

    // Tuning. No program changes it, but the clipper obeys each value: a step whose switch is on here does run.
    // Schedule
    int iterations = 8;        // of clipping the composite and cleaning up
    int soft_passes = 1;       // before them
    float low_high_ratio = 4;  // level of these, by bass against treble
    int warm_up_passes = 2;    // of the quadrature component

    // Bands
    float bass_split_low_hz = 80, bass_split_high_hz = 220;
    float bass_mid_weight = 1, bass_high_weight = 0.5f;  // how far mids and treble lower the bass ceiling
    float bass_segment_weight = 0.75f;
    float punch_release_rate = 5;      // of a punch, in halvings per second
    float punch_slope = 0.5f;          // of the room up to clip_threshold, the share that a punch leaves free
    bool deep_bass_peak_check = true;  // lower ceilings for bass that swings further to one side
    bool bass_peak_merge = true;       // keep unclipped bass above the split
    int bass_passes = 4, mid_passes = 3;
    float im_threshold = 1.5f;  // allowance that intermodulation takes back; 1 none
    float high_level = 2.4f;
    float high_bass_share = 0.05f;  // bass made by clipped treble, of the other bands
    int highs_split_passes = 3;     // early passes that clip above 5 kHz apart
    float clip_level = 1;           // of the pre-clip
    int preclip_frame_order = 8;
    float preclip_offset = 0.25f;

    // Allowed spectrum
    bool low_order_frames = true;         // short frames from order 10 up, else 11
    bool fine_hops = true;                // off: they overlap by half
    float frame_stage_gain = 0.2f;        // allowance of the short frames
    float short_frame_stage_gain = 0.2f;  // allowance of the 1024-point frames
    bool high_frequency_edge_on = true;   // off: high_frequency_edge doesn't count
    bool density_on = true;               // less allowance for sparse treble
    bool high_ratio_on = true;            // less allowance when bass dominates; of the idle mask gains only
    float gap_scale = 1, gap_blend = 0;   // filling of spectral gaps
    float gap_gain_frames = 1, gap_gain_block = 1;
    float gap_floor_reduction = 1;
    float tonality_base = 1.27f;
    float tonal_band_hz = 384;
    float tonal_band_ratio = 0.5f;
    float harmonic_carry = 1;
    float mask_reach = 4;  // half-width of the neighbour test, bins
    float peak_decay = 0.3f;

    // RF spectrum
    int mask_schedule = 3;        // 0 to 3: how many iterations measure
    float far_mask_level = 40;    // dB from 152.5 kHz off the carrier
    float clip_strength = 0.95f;  // part of an overlapped frame that is limited
    float slew_floor = 0.25f, slew_exponent = 1, slew_speed = 1;
};
