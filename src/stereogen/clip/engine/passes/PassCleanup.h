#pragma once

#include <array>
#include <climits>

#include "stereogen/clip/engine/masks/Maskers.h"

// A run of passes, which are numbered from 0; soft ones with negative numbers come before them.
struct PassPlan {
    int passes = 0;

    // --- Idle: no program switches these on ---
    int stage_limit = INT_MAX;   // passes from this number on are not cleaned frame by frame
    float boost = 0;             // more allowance in the frames
    bool no_extra_mask = false;  // leave the neighbours of maskers alone
};

// Pulls a block that was clipped back under its allowed spectrum. Each clean-up brings back part of the peaks and each
// clip some distortion, less every time, until the block is under the ceiling and under the masks at once.
//
// The block moves between two buffers; pass_cleanup returns the number of the one that holds its result.
class PassCleanup {
public:
    PassCleanup(const ClipContext& context, AllowedSpectrum& masks, Maskers& maskers)
        : context_(context), masks_(masks), maskers_(maskers) {}

    float* pass_buffer(int buffer) { return buffers_[buffer]; }

    // With spectrum_ready the buffer holds the spectrum of the block instead of its samples.
    [[nodiscard]] int pass_cleanup(int pass, int buffer, const PassPlan& plan, bool spectrum_ready);

private:
    int clean_frames(FrameMasks& masks, int buffer, float level);

    const ClipContext& context_;
    AllowedSpectrum& masks_;
    Maskers& maskers_;
    std::array<OversampledArray, 2> buffers_;
};
