#pragma once

#include "stereogen/clip/ClipMemory.h"
#include "stereogen/modules/image/ChannelAligner.h"

// What one block leaves for the next in the modules of the slots. It is made of Remembered pieces, which order their
// visitors themselves.
struct ChainMemory {
    Remembered<AlignmentMemory> alignment, early_alignment;
    ClipMemory final_clip;
    ClipMemory first_clip;  // of left and right, when their sum and difference are clipped afterwards
};
