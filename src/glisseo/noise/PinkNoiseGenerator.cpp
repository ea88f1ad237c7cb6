#include "glisseo/noise/PinkNoiseGenerator.h"

#include <algorithm>
#include <atomic>
#include <bit>

#include "nfcommonlib/data/numbers/NextRandom.h"

namespace {

// One sequence for all generators, so that no two play the same noise. That threads may take the same value at times
// does no harm.
std::atomic<uint32_t> randomState{0};

int32_t Random() {  // 24 bits and a sign
    const uint32_t next = NextRandom(randomState.load(std::memory_order_relaxed));
    randomState.store(next, std::memory_order_relaxed);
    return static_cast<int32_t>(next) >> 8;
}

}  // namespace

void PinkNoiseGenerator::Init(int rows) {
    rows = std::clamp(rows, 1, kMaxRows);
    *this = {};
    mask_ = 0xFFFFFFFFu >> (32 - rows);
    scale_ = 1.0f / (static_cast<float>(rows + 1) * 0x1p23f);
}

float PinkNoiseGenerator::Next() {
    counter_ = (counter_ + 1) & mask_;
    if (counter_ != 0) {
        int32_t& row = rows_[static_cast<size_t>(std::countr_zero(counter_))];
        const int32_t value = Random();
        sum_ += value - row;
        row = value;
    }
    return static_cast<float>(sum_ + Random()) * scale_;
}
