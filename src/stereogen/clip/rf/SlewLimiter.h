#pragma once

#include <array>

#include "stereogen/clip/rf/BlockPart.h"
#include "stereogen/clip/rf/SpectralFilterModule.h"

// Narrows the RF spectrum where it exceeds its mask. What widens it most is a fast move of the composite at a large
// deviation, so there the composite is replaced by a follower whose steps shrink towards the limit. Late passes also
// lower the level. Where the mask is kept nothing changes.
//
// The composite is at 16 times the base rate, where 4096 is full modulation.
class SlewLimiter {
public:
    // The size of a step from the level x (1 is the limit) goes with speed / (|x| + floor)^exponent.
    struct Shape {
        float floor = 0, exponent = 0, speed = 0;
        int passes = 0;  // that share the work
        float sample_rate = 0;
        bool operator==(const Shape&) const = default;
    };

    // By which power of the excess the level is lowered before the follower. Only after long frames, which are idle, is
    // it any but early.
    enum class Lowering { early, root4, root2, full };
    static Lowering lowering_of(int pass, int passes);

    // Before the halves part ways. Takes a millisecond when the shape has changed.
    void update_table(const Shape& shape);

    // limits has a value for each base-rate sample. extent is the share of the block that is treated, around its
    // middle.
    void slew_clip_pass(BlockPart part, int block_order, float* composite, const float* limits, const RfExcess& excess,
                        float extent, Lowering lowering) const;

private:
    static constexpr int kStepsPerUnit = 512;
    static constexpr int kCentre = 768;

    struct Step {
        float down = -2, up = 2;
    };

    void follow(float level, float* cell, float limit, float slowness) const;
    void level_off_steep_rise();

    Shape shape_;
    std::array<Step, 2 * kCentre> slew_step_table_;  // by level, in parts of the limit
};
