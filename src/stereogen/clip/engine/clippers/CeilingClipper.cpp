#include "stereogen/clip/engine/clippers/CeilingClipper.h"

#include "stereogen/clip/engine/base/VectorMath.h"

ClipLimits CeilingClipper::limits(float level) const {
    return {level * context_.settings.ceiling_positive, level * context_.settings.ceiling_negative};
}

void CeilingClipper::scale_dc(float* block, const float* ceiling, float level) const {
    const int size = context_.format.size();
    const float offset = vec::sum(block, size);
    const float allowed = vec::sum(ceiling, size) * (offset > 0 ? limits(level).positive : limits(level).negative);
    if (std::abs(offset) > allowed) vec::scale(block, allowed / std::abs(offset), size);
}

void CeilingClipper::clamp_or_dc(float* block, const float* ceiling, float level, bool dc_form) {
    if (adaptive()) {
        adaptive_.adaptive_clip(block, ceiling, level, 1);
    } else if (dc_form) {
        scale_dc(block, ceiling, level);
    } else {
        clamp_1x(block, ceiling, context_.format.size(), limits(level));
    }
}

void CeilingClipper::clip_copy_to_ceiling(const float* block, float* clipped, const float* ceiling, float level) {
    if (adaptive()) {
        std::copy_n(block, context_.format.size(), clipped);
        adaptive_.adaptive_clip(clipped, ceiling, level, 1);
    } else {
        clip_copy_1x(block, clipped, ceiling, context_.format.size(), limits(level));
    }
}

void CeilingClipper::clamp_4x(float* block, const float* ceiling, float level) {
    if (adaptive()) {
        adaptive_.adaptive_clip(block, ceiling, level, 4);
    } else {
        clip_4x(block, ceiling, context_.format.size(), limits(level));
    }
}

void CeilingClipper::clip_with_memory(float* block, const float* ceiling, float level, const ClipRound& round,
                                      int rate) {
    const int half = context_.format.half();
    const int first = round.part == ClipRound::kSecondHalf ? half : 0;
    const int count = round.part == ClipRound::kWholeBlock ? 2 * half : half;
    float* const signal = block + first * rate;
    float* const memory = overshoot_memory_ + first * rate;
    if (round.iteration == 1) {
        (rate == 1 ? hard_clip_1x : hard_clip_4x)(signal, ceiling + first, count, limits(level), memory);
    } else {
        const float cap = std::min(0.875f, 0.5f + round.progress);
        (rate == 1 ? knee_clip_1x : knee_clip_4x)(signal, ceiling + first, count, limits(level), memory, cap);
    }
}

void CeilingClipper::clip_to_ceiling_1x(float* block, const float* ceiling, float level, const ClipRound& round) {
    const ClipCoreSettings& settings = context_.settings;
    const bool symmetric = settings.ceiling_positive == 1 && settings.ceiling_negative == 1;
    const bool fold_back = round.fold_back_floor && symmetric && !settings.memory_clip();
    if (round.dc_form || (adaptive() && (round.part == ClipRound::kWholeBlock || fold_back))) {
        clamp_or_dc(block, ceiling, level, round.dc_form);
    } else if (fold_back) {
        foldback_clip_1x(block, ceiling, context_.format.size(), level, *round.fold_back_floor);
    } else {
        clip_with_memory(block, ceiling, level, round, 1);
    }
}

void CeilingClipper::clip_to_ceiling_2x(float* block, const float* ceiling, float level,
                                        std::optional<float> fold_back_floor) {
    if (adaptive()) {
        adaptive_.adaptive_clip(block, ceiling, level, 2);
    } else if (fold_back_floor) {
        foldback_clip_2x(block, ceiling, context_.format.size(), level, *fold_back_floor);
    } else {
        clip_2x(block, ceiling, context_.format.size(), limits(level));
    }
}

void CeilingClipper::clip_to_ceiling(float* block, const float* ceiling, float level, const ClipRound& round) {
    if (adaptive() && round.part == ClipRound::kWholeBlock) {
        adaptive_.adaptive_clip(block, ceiling, level, 4);
    } else {
        clip_with_memory(block, ceiling, level, round, 4);
    }
}

void CeilingClipper::end_block() {
    adaptive_armed_ = false;
    adaptive_.end_block();
}
