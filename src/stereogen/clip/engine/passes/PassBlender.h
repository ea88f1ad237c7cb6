#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// Gives part of the spectrum back after the early passes of a run.
class PassBlender {
public:
    explicit PassBlender(const ClipContext& context) : context_(context) {}

    // Soft passes, which have negative numbers, are to clip the treble only: what lies below it returns to the block as
    // it was before the run. The border moves down from pass to pass.
    void keep_original(const float* block);
    void fade_to_original(float* block, int pass) const;

    // Around one pass, with prioritize_mids: each bin goes back by its blend weight.
    void keep_previous(const float* block);
    void blend_with_previous(float* block) const;

private:
    const ClipContext& context_;
    BlockArray original_, previous_;  // spectra
};
