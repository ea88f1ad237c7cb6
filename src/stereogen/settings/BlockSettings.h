#pragma once

#include "stereogen/base/StGenAffinity.h"
#include "stereogen/settings/ChainSettings.h"
#include "stereogen/settings/ChainSwitches.h"
#include "stereogen/settings/EncoderSettings.h"

// What the power limiter is told of the output.
enum class MeteredSignal {
    none,
    composite,  // with pilot and RDS
    output,     // left and right
    dry,        // left and right from before the output filter, at the input's rate
};

// What the feed gets back for its frames.
enum class FeedMode { unchanged, silence, processed };

// Everything that decides over a block. It is copied when the block is handed over, so a change falls between two
// blocks and never into one.
struct BlockSettings {
    ChainSettings settings;
    ChainSwitches switches;

    bool encoder_on = false;  // the output is a composite
    EncoderSettings encoder;
    bool output_on = false;       // somebody takes the output
    bool output_to_ring = false;  // the feeding thread takes it, through the composite ring
    float synthesis_level = 1;    // of the programme in the composite
    MeteredSignal metered = MeteredSignal::none;
    FeedMode feed_mode = FeedMode::processed;
    float feed_gain = 1;          // of the frames that the feed gets back
    bool correct_output = false;  // test signals and response correction
    bool output_emphasis = false;
    float output_emphasis_us = 0;

    StGenAffinity affinity;
};
