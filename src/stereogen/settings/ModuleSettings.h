#pragma once

#include "stereogen/settings/EqCurve.h"

// Settings of the generator's modules. The chain owns them; modules only read them.

struct EmphasisSettings {
    enum Mode : int { kNone = -1, k50us, k75us };
    Mode mode = k50us;

    // --- Idle: no program switches these on ---
    bool equaliser_on = false;
    EqCurve curve{-1};

    bool operator==(const EmphasisSettings&) const = default;
};

struct BandFilterSettings {
    float cut_off_hz = 20000;   // 100000 means none
    float taper_start_hz = -1;  // negative: automatic, 215 Hz below the cut-off
    float high_pass_hz = 30;
    bool hp_on = false;
    bool half_bin_edge = true;  // of the high-pass: half a bin lower

    // --- Idle: no program sets these, so their defaults hold ---
    bool brick_wall = false;
    bool exact_bin = false;     // edge at the truncated bin
    bool one_bin_lower = true;  // with exact_bin
};

struct PhaseCorrectionSettings {
    bool on = false;
    float largest_delay = 60;  // between left and right, in 3.344 us
    float speed = 0.2f;
};
