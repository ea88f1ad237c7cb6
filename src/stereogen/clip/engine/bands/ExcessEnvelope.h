#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// How far a band exceeded its ceiling punch_duration ago, with a slow release. A new bass hit is ahead of this
// envelope for just that time, which is how long it may pass unclipped.
class ExcessEnvelope {
public:
    explicit ExcessEnvelope(const ClipContext& context) : context_(context) {}

    bool enabled() const { return delay() > 1; }

    // Once a block. Excess is by sample, windowed like the block; its sign doesn't count.
    void advance(ExcessHistory& history, const float* excess);

    // For each sample of the block, without the window.
    const float* delayed() const { return delayed_; }

private:
    int delay() const;  // samples
    void remove_window(ExcessHistory& history, const float* excess) const;
    void follow(ExcessHistory& history) const;

    const ClipContext& context_;
    BlockArray delayed_;
};
