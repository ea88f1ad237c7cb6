#pragma once

#include "stereogen/base/buffers/AlignedFloats.h"

// Joins overlapping frames to one signal.
class OverlapAdder {
public:
    explicit OverlapAdder(int longest_overlap) : tail_(longest_overlap) {}

    // The first length - overlap samples of the frame become finished output; the rest is kept for the next frame.
    void add(float* frame, int length, int overlap);

    void reset() { kept_ = 0; }

private:
    AlignedFloats tail_;
    int kept_ = 0;
};
