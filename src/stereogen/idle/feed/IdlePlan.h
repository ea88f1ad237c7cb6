#pragma once

#include "stereogen/feed/StGenPlan.h"

// What the settings mean together.
struct StGenFlags {
    bool output_active = false;  // somebody takes the output, and there is one
    bool link_active = false;    // the MPX-over-IP link does
    bool left_right = false;     // the output is left and right
    bool pilot = false;
    bool rds = false;
    bool rds_injected = false;       // there is room above the audio for it
    bool clips_composite = false;    // as a whole
    bool receiver_emphasis = false;  // receivers take the pre-emphasis back
    bool own_emphasis = false;       // of an output without composite
    int output_factor = 1;           // rate of the output over the input's
    float programme_share = 1;       // of the composite, the rest belongs to pilot and subcarriers
};

StGenFlags StGen_DeriveFlags(const StGenSettings& settings, const IdleWishes& wishes);
