#pragma once

#include "stereogen/base/StGenAffinity.h"
#include "stereogen/settings/BlockIdleSettings.h"
#include "stereogen/settings/ChainSettings.h"
#include "stereogen/settings/EncoderSettings.h"

// Everything that decides over a block. It is copied when the block is handed over, so a change falls between two
// blocks and never into one.
struct BlockSettings : BlockIdleSettings {
    ChainSettings settings;
    EncoderSettings encoder;
    bool output_to_ring = false;  // the feeding thread takes the output, through the composite ring
    StGenAffinity affinity;
};
