#include "stereogen/idle/clip/IdleCeilingClipper.h"

#include <cmath>

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

// Mirrors what exceeds the level back below it, but not below the floor. The clean-up that follows restores part of
// each peak, and this leaves room for it.
void fold_back(float* signal, const float* ceiling, int count, float level, float floor) {
    for (int i = 0; i < count; ++i) {
        const float limit = level * ceiling[i], least = floor * ceiling[i];
        const float below = vec::lesser(signal[i], vec::greater(2 * limit - signal[i], least));
        signal[i] = vec::greater(below, vec::lesser(-2 * limit - below, -least));
    }
}

}  // namespace

// The ceiling at a multiple of the base rate.
const float* IdleCeilingClipper::spread(const float* ceiling, int first, int count, int rate) {
    for (int i = rate * first; i < rate * (first + count); ++i) spread_ceiling_[i] = ceiling[i / rate];
    return spread_ceiling_ + rate * first;
}

void IdleCeilingClipper::scale_dc(float* block, const float* ceiling, float level) const {
    const int size = context_.format.size();
    const float offset = vec::sum(block, size);
    const ClipLimits limits = plain_.limits(level);
    const float allowed = vec::sum(ceiling, size) * (offset > 0 ? limits.positive : limits.negative);
    if (std::abs(offset) > allowed) vec::scale(block, allowed / std::abs(offset), size);
}

void IdleCeilingClipper::clamp_or_dc(float* block, const float* ceiling, float level, bool dc_form) {
    if (dc_form) return scale_dc(block, ceiling, level);
    plain_.clamp(block, ceiling, level);
}

void IdleCeilingClipper::clamp_4x(float* block, const float* ceiling, float level) {
    const int size = context_.format.size();
    clamp_1x(block, spread(ceiling, 0, size, 4), 4 * size, plain_.limits(level));
}

void IdleCeilingClipper::clip_to_ceiling_1x(float* block, const float* ceiling, float level,
                                            const IdleClipRound& round) {
    const ClipCoreSettings& settings = context_.settings;
    const bool symmetric = settings.ceiling_positive == 1 && settings.ceiling_negative == 1;
    if (settings.adaptive_clip) {
        adaptive_.adaptive_clip(block, ceiling, level, 1);
    } else if (round.dc_form) {
        scale_dc(block, ceiling, level);
    } else if (round.fold_back_floor && symmetric && !settings.memory_clip()) {
        fold_back(block, ceiling, context_.format.size(), level, *round.fold_back_floor);
    } else {
        plain_.clip_to_ceiling_1x(block, ceiling, level, round);
    }
}

void IdleCeilingClipper::clip_to_ceiling_2x(float* block, const float* ceiling, float level,
                                            std::optional<float> fold_back_floor) {
    const int size = context_.format.size();
    if (context_.settings.adaptive_clip) return adaptive_.adaptive_clip(block, ceiling, level, 2);
    const float* const at_2x = spread(ceiling, 0, size, 2);
    if (fold_back_floor) return fold_back(block, at_2x, 2 * size, level, *fold_back_floor);
    clamp_1x(block, at_2x, 2 * size, plain_.limits(level));
}

void IdleCeilingClipper::clip_to_ceiling(float* block, const float* ceiling, float level, const IdleClipRound& round) {
    if (context_.settings.adaptive_clip) return adaptive_.adaptive_clip(block, ceiling, level, 4);
    const int half = context_.format.half();
    const int first = round.part == kSecondHalf ? half : 0, count = round.part == kWholeBlock ? 2 * half : half;
    const float* const at_4x = spread(ceiling, first, count, 4);
    float *const signal = block + 4 * first, *const memory = overshoot_memory_ + 4 * first;
    if (round.iteration == 1) {
        hard_clip_1x(signal, at_4x, 4 * count, plain_.limits(level), memory);
    } else {
        knee_clip_1x(signal, at_4x, 4 * count, plain_.limits(level), memory, knee_cap(round.progress));
    }
}
