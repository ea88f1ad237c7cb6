#pragma once

#include <cstdint>

#include "nfcommonlib/audio/rates/Averager.h"

// How much of its time an audio thread spends on its blocks. One thread marks their begin and end, any thread asks.
class CBlockTiming {
public:
    void Reset(int rateHz, int blockFrames);  // averages over two seconds; never beside a block

    void Begin(int64_t nowNs);
    void End(int64_t nowNs) { endNs_ = nowNs; }

    double GetLoad() const { return average_.GetAverageDouble() / kWhole; }  // 0 to 1

private:
    static constexpr int kWhole = 1000000;

    int64_t startNs_ = 0, endNs_ = 0;  // of the last block, 0: none yet
    CAverager average_;
};
