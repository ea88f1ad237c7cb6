#include "nfprocbase/audio/BlockTiming.h"

#include <algorithm>

void CBlockTiming::Reset(int rateHz, int blockFrames) {
    startNs_ = endNs_ = 0;
    const int blocks = std::max(2 * rateHz / std::max(blockFrames, 1), 1);
    average_.SetLength(blocks, blocks / 20);
    average_.Reset();
}

void CBlockTiming::Begin(int64_t nowNs) {
    const int64_t busyNs = endNs_ - startNs_, periodNs = nowNs - startNs_;
    if (endNs_ != 0 && periodNs > 0) average_.Add(static_cast<int>(busyNs * kWhole / periodNs));
    startNs_ = nowNs;
}
