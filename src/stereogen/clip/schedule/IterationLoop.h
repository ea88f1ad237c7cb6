#pragma once

#include "stereogen/clip/composite/CompositeContext.h"
#include "stereogen/clip/composite/CompositePasses.h"

// The core of the composite clipper: clips the composite and lets the engines clean the spectrum of each channel, in
// turn. Soft iterations with negative numbers come first and take the treble down; the late ones cut deeper than the
// overshoot, so that what the clean-up brings back ends at the limit.
class IterationLoop {
public:
    struct Plan {
        bool oversample = false;  // allows passes at 8 and 16 times the rate
        int iterations = 0;
        int x16_from = 0;              // without RF mask, earlier iterations run at 8 times the rate
        int stage_limit = 0;           // iterations below this number are also cleaned frame by frame
        std::array<float, 2> boost{};  // more allowance in the frames, by channel
        bool mask_on = false;          // keep the RF spectrum inside its mask
        bool mask_alt = false;         // the same with fewer measurements
        bool no_extra_mask = false;
        bool rotate = false;  // use the quadrature component
    };

    IterationLoop(const CompositeContext& context, CompositePasses& passes) : context_(context), passes_(passes) {}

    // On the engines' pass buffer 0. Returns the number of the one that holds the result.
    [[nodiscard]] int run_iterations(const Plan& plan);

private:
    float soft_level_factor();
    int first_iteration_with_slew(const Plan& plan) const;
    void warm_up();
    void prepare_channels(int iteration, int buffer);
    bool clip(int iteration, int buffer, const Plan& plan);
    int clean_channels(int iteration, int buffer, const Plan& plan, bool spectra);
    void show(int stage, int buffer) const;

    const CompositeContext& context_;
    CompositePasses& passes_;
    float soft_level_ = kClipFullScale;
    int last_factor_ = 0;  // of the pass before, whose memory the next one may use
    int round_ = 0;        // passes in a row at that rate
    BlockArray spectrum_;
};
