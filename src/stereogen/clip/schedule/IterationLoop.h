#pragma once

#include "stereogen/clip/composite/CompositePasses.h"

// The core of the composite clipper: clips the composite and lets the engines clean the spectrum of each channel, in
// turn. Soft iterations with negative numbers come first and take the treble down; the late ones cut deeper than the
// overshoot, so that what the clean-up brings back ends at the limit.
class IterationLoop {
public:
    struct Plan {
        int iterations = 0;
        bool mask_on = false;         // keep the RF spectrum inside its mask
        bool use_quadrature = false;  // use the quadrature component
    };

    IterationLoop(const CompositeContext& context, CompositePasses& passes) : context_(context), passes_(passes) {}
    virtual ~IterationLoop() = default;

    // On the engines' pass buffer 0. Returns the number of the one that holds the result.
    [[nodiscard]] int run_iterations(const Plan& plan);

protected:
    // IdleLoop has other ways.
    virtual bool clip(int iteration, int buffer, const Plan& plan);  // true when it has left spectra in the channels
    virtual PassPlan clean_up(int /*channel*/, const Plan& plan) const { return {.passes = plan.iterations}; }

    virtual void prepare_channels(int iteration, int buffer);

    static int first_iteration_with_rf_mask(int iterations);  // counted from 1
    static float iteration_weight(int iteration, int iterations);

    const CompositeContext& context_;
    CompositePasses& passes_;
    float soft_level_ = kClipFullScale;  // of the soft iterations

private:
    float soft_level_factor();
    void warm_up();
    int clean_channels(int iteration, int buffer, const Plan& plan, bool spectra);

    BlockArray spectrum_;
};
