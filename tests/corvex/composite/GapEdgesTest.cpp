#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/composite/GapEdges.h"

namespace {

constexpr int kRate = 192000, kBlock = 256, kGapEnd = 5 * kBlock;
constexpr int32_t kLimit = 8126464;

// A loud tone, the pilot and RDS, which just reach the limit.
int32_t CompositeAt(int i) {
    const double angle = 2 * std::numbers::pi * i / kRate;
    return static_cast<int32_t>(
        kLimit * (0.87 * std::sin(1000 * angle) + 0.09 * std::sin(19000 * angle) + 0.04 * std::sin(57000 * angle)));
}

// Also between the samples, as a filter behind the output finds it.
double FindTruePeak(const std::vector<int32_t>& samples) {
    constexpr int kReach = 24, kOversampling = 4;
    double highest = 0;
    for (int i = kReach; i < std::ssize(samples) - kReach; ++i) {
        for (int step = 0; step < kOversampling; ++step) {
            double sum = step == 0 ? samples[i] : 0;
            for (int k = 1 - kReach; step != 0 && k <= kReach; ++k) {
                const double x = std::numbers::pi * (k - static_cast<double>(step) / kOversampling);
                sum += samples[i + k] * std::sin(x) / x * std::pow(std::cos(x / (2 * kReach + 2)), 2);
            }
            highest = std::max(highest, std::abs(sum));
        }
    }
    return highest / kLimit;
}

std::vector<int32_t> PlayWithGap(int phase, int gapBegin, bool soften) {
    CGapEdges edges;
    std::vector<int32_t> played;
    for (int begin = 0; begin < kGapEnd + 2 * kBlock; begin += kBlock) {
        std::vector<int32_t> samples(kBlock);
        for (int i = begin; i < begin + kBlock; ++i) {
            if (i < gapBegin || i >= kGapEnd) samples[i - begin] = CompositeAt(phase + i);
        }
        if (soften) edges.Soften(samples.data(), kBlock);
        played.insert(played.end(), samples.begin(), samples.end());
    }
    return played;
}

TEST(GapEdges, AGapDoesNotRingAboveTheLimit) {
    double hard = 0, soft = 0;
    for (int phase = 0; phase < kRate / 1000; phase += 5) {
        const int gapBegin = 2 * kBlock + phase;  // inside a block of the device
        const std::vector<int32_t> plain = PlayWithGap(phase, gapBegin, false),
                                   softened = PlayWithGap(phase, gapBegin, true);
        hard = std::max(hard, FindTruePeak(plain));
        soft = std::max(soft, FindTruePeak(softened));
        int changed = 0;
        for (size_t i = 0; i < plain.size(); ++i) changed += plain[i] != softened[i];
        EXPECT_LE(changed, 2 * CGapEdges::kEdgeSamples) << phase;
    }
    EXPECT_GT(hard, 1.05) << "the test would not see it";
    EXPECT_LT(soft, 1.002);
}

}  // namespace
