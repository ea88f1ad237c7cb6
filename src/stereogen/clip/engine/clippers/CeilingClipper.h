#pragma once

#include <optional>

#include "stereogen/clip/engine/base/ClipContext.h"
#include "stereogen/clip/engine/clippers/AdaptiveClipper.h"
#include "stereogen/clip/engine/clippers/ClipKernels.h"

// One of several rounds of clipping a signal and cleaning its spectrum.
struct ClipRound {
    enum Part { kFirstHalf = 1, kSecondHalf = 2, kWholeBlock = 3 };

    int iteration = 1;        // the first round clips hard and starts the overshoot memory
    float progress = 0;       // 0 to 1; later rounds may cut deeper
    Part part = kWholeBlock;  // two threads may clip the halves at once

    // At the base rate only; both forms cover the whole block.
    bool dc_form = false;                  // the signal is a constant, and is scaled down to the mean ceiling
    std::optional<float> fold_back_floor;  // allows short runs to fold back, down to this level
};

// Clips whole blocks against a ceiling, and chooses the kernel that suits the settings and the round. Levels are in
// sample units at the signal's rate; the settings' factors for the two polarities apply on top.
class CeilingClipper {
public:
    explicit CeilingClipper(const ClipContext& context) : context_(context), adaptive_(context) {}

    // Plain clamps.
    void clamp_or_dc(float* block, const float* ceiling, float level, bool dc_form = false);
    void clip_copy_to_ceiling(const float* block, float* clipped, const float* ceiling, float level);
    void clamp_4x(float* block, const float* ceiling, float level);

    // Rounds, at once, twice and four times the base rate. One signal at a time: they share the overshoot memory.
    void clip_to_ceiling_1x(float* block, const float* ceiling, float level, const ClipRound& round);
    void clip_to_ceiling_2x(float* block, const float* ceiling, float level, std::optional<float> fold_back_floor);
    void clip_to_ceiling(float* block, const float* ceiling, float level, const ClipRound& round);

    // From here to the end of the block the adaptive clipper stands in for the kernels, if the settings ask for it.
    void arm_adaptive() { adaptive_armed_ = true; }
    void end_block();

private:
    bool adaptive() const { return adaptive_armed_ && context_.settings.adaptive_clip; }
    ClipLimits limits(float level) const;
    void scale_dc(float* block, const float* ceiling, float level) const;
    void clip_with_memory(float* block, const float* ceiling, float level, const ClipRound& round, int rate);

    const ClipContext& context_;
    OversampledArray overshoot_memory_;
    AdaptiveClipper adaptive_;
    bool adaptive_armed_ = false;
};
