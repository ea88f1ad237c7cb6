#pragma once

#include <array>

#include "stereogen/clip/engine/bands/SegmentLimiter.h"
#include "stereogen/clip/engine/clippers/CeilingClipper.h"
#include "stereogen/clip/engine/masks/Maskers.h"
#include "stereogen/clip/engine/passes/PassBlender.h"

// A run of passes. They are numbered from 0; soft passes with negative numbers come before them.
struct PassPlan {
    bool oversample = false;  // clip at 2 or 4 times the rate
    int passes = 0;
    int limit_2x = 0;            // passes below this number clip at twice the rate only
    int stage_limit = 0;         // passes below this number are also cleaned frame by frame
    float boost = 0;             // more allowance in the frames
    bool no_extra_mask = false;  // leave the neighbours of maskers alone
};

// Clips a block and cleans its spectrum in turn. Each clean-up brings back part of the peaks and each clip some
// distortion, less every time, until the block is under the ceiling and under the masks at once.
//
// The block moves between two buffers; operations return the number of the one that holds their result.
class PassRunner {
public:
    PassRunner(const ClipContext& context, CeilingClipper& clipper, AllowedSpectrum& masks, Maskers& maskers,
               SegmentLimiter& segments);

    float* pass_buffer(int buffer) { return buffers_[buffer]; }

    [[nodiscard]] int run_passes(const PassPlan& plan);  // on buffer 0

    // With spectrum_ready the buffer holds the spectrum of the block instead of its samples.
    [[nodiscard]] int pass_cleanup(int pass, int buffer, const PassPlan& plan, bool spectrum_ready);

    PassBlender blender;

private:
    void clip(float* block, int pass, const PassPlan& plan);
    int clean_frames(FrameMasks& masks, int buffer, float level);

    const ClipContext& context_;
    CeilingClipper& clipper_;
    AllowedSpectrum& masks_;
    Maskers& maskers_;
    SegmentLimiter& segments_;
    std::array<OversampledArray, 2> buffers_;
    int iteration_ = 0;  // clips that have built up the overshoot memory
};
