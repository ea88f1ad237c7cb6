#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// Idle. Clips the band below 4.8 kHz on its own and splices it into the clipped block, so that loud treble doesn't
// punch holes into the mids. A trial is three calls, with a short run of passes over the block between them. Block and
// result may be the same buffer.
class LowBandSplice {
public:
    explicit LowBandSplice(const ClipContext& context) : context_(context) {}

    void reset() { low_band_loss_ = 0; }

    void start_trial(float* block);                         // the block becomes its low band
    void keep_low_band(const float* result, float* block);  // the block becomes what it was
    void splice(int trial, float* result, float* block);

    // 0 to 1: how much the treble cost the low band in the first trial. The final run gets that much more allowance.
    float boost() const { return low_band_loss_; }

private:
    int top_bin() const;
    void cut_low_band(const float* signal, float* band) const;

    const ClipContext& context_;
    BlockArray before_, low_alone_, low_within_;
    float low_band_loss_ = 0;
};
