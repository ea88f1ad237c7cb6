#pragma once

#include "stereogen/clip/engine/base/BlockFormat.h"

// Cuts a block into overlapping frames and puts it together again. Frames are weighted on both ways with the square
// root of a crossfade, but not at the two ends of the block, so untouched frames add up to the block exactly.
class FrameGrid {
public:
    // The frames must fill the block: its length less one frame is a multiple of the hop. The window is rebuilt only
    // when frame length or overlap change.
    void configure(const BlockFormat& block, int frame_order, int overlap);
    void clear() { count_ = 0; }

    const BlockFormat& format() const { return format_; }  // of a frame
    int count() const { return count_; }

    void cut(const float* block, int frame, float* samples) const;
    void analyse(const float* block, int frame, float* spectrum) const;

    // Frames must come in their order. The spectrum is used up.
    void synthesise(float* spectrum, int frame, float* block) const;

private:
    int hop() const { return format_.size() - overlap_; }

    BlockFormat format_;
    int overlap_ = -1;
    int count_ = 0;
    BlockArray window_;
};
