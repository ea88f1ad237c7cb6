#pragma once

#include "stereogen/clip/ClipMemory.h"
#include "stereogen/clip/rf/RfSpectrumLimiter.h"
#include "stereogen/modules/image/ChannelAligner.h"

// What one block leaves for the next. The modules of the slots have none of it, since they see every second block or
// so. It is made of Remembered pieces, which order their visitors themselves, but for the last.
struct ChainMemory {
    Remembered<AlignmentMemory> alignment;
    ClipMemory final_clip;
    RfSpectrumLimiter spectrum_limiter;  // only inside FrameworkChain::kSpectrumLimitStage
};
