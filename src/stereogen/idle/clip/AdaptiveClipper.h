#pragma once

#include <array>
#include <optional>

#include "stereogen/clip/engine/base/ClipContext.h"

// Idle. Brings a block under its ceiling with a smooth gain instead of cutting it. Attack and release are instant for a
// lone spike and grow longer the more the signal around a sample overshoots to one side, which is what bass does.
class AdaptiveClipper {
public:
    explicit AdaptiveClipper(const ClipContext& context) : context_(context) {}

    // Rate is the number of samples for each ceiling value: 1, 2 or 4. The first sample is left as it is.
    void adaptive_clip(float* signal, const float* ceiling, float level, int rate);

    // From its first clip until this call a block holds the history, and the next block waits for it.
    void end_block();

private:
    // Rise of the gain per sample, from 1 at density 0 to that of the set time at density 1.
    class StepTable {
    public:
        void update(float time_ms, float samples_per_ms);
        float operator()(float density) const { return steps_[static_cast<int>(256 * density)]; }

    private:
        float slowest_ = -1;
        std::array<float, 257> steps_{};
    };

    void measure_density(const float* signal, const float* ceiling, float level, int rate);
    float& remembered_density();

    const ClipContext& context_;
    StepTable attack_, release_;
    OversampledArray density_, gain_;
    std::optional<Remembered<AdaptiveHistory>::Visit> history_;
    int clips_in_block_ = 0;
};
