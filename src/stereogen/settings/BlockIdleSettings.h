#pragma once

#include "stereogen/settings/ChainSwitches.h"

// --- Idle: no program switches these on ---

// What the power limiter is told of the output.
enum class MeteredSignal {
    none,
    composite,  // with pilot and RDS
    output,     // left and right
    dry,        // left and right from before the output filter, at the input's rate
};

// What the feed gets back for its frames.
enum class FeedMode { unchanged, silence, processed };

struct BlockIdleSettings {
    ChainSwitches switches;

    bool encoder_on = true;     // the output is a composite
    bool output_on = true;      // somebody takes the output
    float synthesis_level = 1;  // of the programme in the composite
    MeteredSignal metered = MeteredSignal::none;
    FeedMode feed_mode = FeedMode::processed;
    float feed_gain = 1;           // of the frames that the feed gets back
    bool correct_output = false;   // test signals and response correction
    float output_emphasis_us = 0;  // 0 is none
};
