#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"
#include "stereogen/clip/engine/clippers/ClipKernels.h"

// One of several rounds of clipping a signal and cleaning its spectrum.
struct ClipRound {
    int iteration = 1;   // the first round clips hard and starts the overshoot memory
    float progress = 0;  // 0 to 1; later rounds may cut deeper
};

// Clips whole blocks against a ceiling. Levels are in sample units; the settings' factors for the two polarities, which
// are idle and 1, apply on top.
class CeilingClipper {
public:
    explicit CeilingClipper(const ClipContext& context) : context_(context) {}

    // Plain clamps.
    void clamp(float* block, const float* ceiling, float level) const;
    void clip_copy_to_ceiling(const float* block, float* clipped, const float* ceiling, float level) const;

    // One signal at a time: they share the overshoot memory.
    void clip_to_ceiling_1x(float* block, const float* ceiling, float level, const ClipRound& round);

    ClipLimits limits(float level) const {
        return {level * context_.settings.ceiling_positive, level * context_.settings.ceiling_negative};
    }

private:
    const ClipContext& context_;
    BlockArray overshoot_memory_;
};
