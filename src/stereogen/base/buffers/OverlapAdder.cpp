#include "stereogen/base/buffers/OverlapAdder.h"

#include <algorithm>

void OverlapAdder::add(float* frame, int length, int overlap) {
    const int shared = std::min(kept_, length);
    for (int i = 0; i < shared; ++i) frame[i] += tail_[i];
    std::copy(frame + length - overlap, frame + length, tail_.data());
    kept_ = overlap;
}
