#pragma once

#include "stereogen/clip/engine/masks/SpectrumCrossfade.h"

// Gives part of the spectrum back after the early passes of a run.
class PassBlender {
public:
    explicit PassBlender(const ClipContext& context) : context_(context) {}

    // Soft passes, which have negative numbers, are to clip the treble only: what lies below it returns to the block as
    // it was before the run. The border moves down from pass to pass.
    void keep_original(const float* block);
    void fade_to_original(float* block, int pass) const;

    // Around one pass, with prioritize_mids: each bin goes back by its weight.
    void keep_mids(const float* block);
    void give_mids_back(float* block) const;

private:
    float earliness(int passes_to_come) const;
    FadeRange clipped_bass(int pass) const;  // idle: what stays of the deep bass too

    const ClipContext& context_;
    BlockArray original_, before_pass_;  // spectra
};
