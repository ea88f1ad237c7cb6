#include "stereogen/clip/engine/clippers/CeilingClipper.h"

void CeilingClipper::clamp(float* block, const float* ceiling, float level) const {
    clamp_1x(block, ceiling, context_.format.size(), limits(level));
}

void CeilingClipper::clip_copy_to_ceiling(const float* block, float* clipped, const float* ceiling, float level) const {
    clip_copy_1x(block, clipped, ceiling, context_.format.size(), limits(level));
}

void CeilingClipper::clip_to_ceiling_1x(float* block, const float* ceiling, float level, const ClipRound& round) {
    const int size = context_.format.size();
    if (round.iteration == 1) {
        hard_clip_1x(block, ceiling, size, limits(level), overshoot_memory_);
    } else {
        knee_clip_1x(block, ceiling, size, limits(level), overshoot_memory_, knee_cap(round.progress));
    }
}
