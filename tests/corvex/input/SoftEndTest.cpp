#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/input/network/SoftEnd.h"

namespace {

// Twelve decibels above full scale, as a sender may choose; the right side has only the noise of a dithered gain.
int32_t ToneAt(int i) {
    return static_cast<int32_t>(std::lround((1 << 25) * std::sin(0.13 * i)));
}

std::vector<int32_t> Play(int begin, int end, int count, int blockFrames) {
    CSoftEnd softEnd;
    std::vector<int32_t> left(count), right(count);
    for (int i = 0; i < count; ++i) {
        right[i] = i % 17 - 8;
        left[i] = i >= begin && i < end ? ToneAt(i) : right[i];
    }
    for (int i = 0; i < count; i += blockFrames) {
        int32_t* const pair[] = {&left[i], &right[i]};
        softEnd.Process(pair, std::min(blockFrames, count - i));
    }
    EXPECT_FALSE(softEnd.HoldsSound());
    return left;
}

TEST(SoftEnd, ALoudToneBeginsAsItIsAndBreaksOffWithoutAClick) {
    constexpr int kBegin = 100, kCount = 3000, kDelay = CSoftEnd::kDelayFrames;
    const double largestStep = 0.13 * (1 << 25) * 1.05;
    for (const int blockFrames : {64, 1024}) {
        for (int end = 1000; end < 1050; ++end) {  // at each phase
            const std::vector<int32_t> played = Play(kBegin, end, kCount, blockFrames);
            for (int i = kBegin; i < end - kDelay; ++i) ASSERT_EQ(played[i + kDelay], ToneAt(i)) << i;
            for (int i = end; i < kCount; ++i) ASSERT_LT(std::abs(played[i] - played[i - 1]), largestStep) << i;
            ASSERT_EQ(played.back(), 0);
        }
    }
}

}  // namespace
