#pragma once

#include <optional>

#include "stereogen/clip/engine/clippers/CeilingClipper.h"
#include "stereogen/clip/rf/BlockPart.h"
#include "stereogen/idle/clip/AdaptiveClipper.h"

struct IdleClipRound : ClipRound {
    BlockPart part = kWholeBlock;          // at 4 times the rate; two threads may clip the halves at once
    bool dc_form = false;                  // the signal is a constant, and is scaled down to the mean ceiling
    std::optional<float> fold_back_floor;  // allows short runs to fold back, down to this level
};

// Idle; CeilingClipper is what runs. Clips a channel at once, twice and four times the base rate, or rides a smooth
// gain if the settings ask for it. Levels are in sample units at the signal's rate.
class IdleCeilingClipper {
public:
    explicit IdleCeilingClipper(const ClipContext& context) : context_(context), plain_(context), adaptive_(context) {}

    // Plain clamps.
    void clamp_or_dc(float* block, const float* ceiling, float level, bool dc_form = false);
    void clamp_4x(float* block, const float* ceiling, float level);

    // Rounds. One signal at a time: they share the overshoot memory.
    void clip_to_ceiling_1x(float* block, const float* ceiling, float level, const IdleClipRound& round);
    void clip_to_ceiling_2x(float* block, const float* ceiling, float level, std::optional<float> fold_back_floor);
    void clip_to_ceiling(float* block, const float* ceiling, float level, const IdleClipRound& round);

    void end_block() { adaptive_.end_block(); }

private:
    const float* spread(const float* ceiling, int first, int count, int rate);
    void scale_dc(float* block, const float* ceiling, float level) const;

    const ClipContext& context_;
    CeilingClipper plain_;
    AdaptiveClipper adaptive_;
    OversampledArray overshoot_memory_, spread_ceiling_;
};
