#include <gtest/gtest.h>

#include "EngineBench.h"

namespace {

TEST(CeilingClipper, CutsDeeperTheMoreTheCleanUpGaveBack) {
    constexpr float kLevel = 1000;
    const struct {
        float first, again, progress, expected;
    } cases[] = {
        {1199, 900, 1, 900},                            // under the ceiling now
        {1199, 1100, 1, 900},                           // half came back, so twice the overshoot is taken
        {-1199, -1100, 1, -900}, {1099, 1100, 0, 900},  // all came back, but early rounds reckon with half at most
        {1099, 1100, 1, 300},                           // late ones with seven eighths
        {1499, 1500, 1, 0},                             // never past zero
    };
    EngineBench bench(8);
    const std::vector<float> flat(bench.size, 1);
    const auto clipped = [&](float value, const ClipRound& round) {
        std::vector<float> block(bench.size, value);
        bench.core.clipper.clip_to_ceiling_1x(block.data(), flat.data(), kLevel, round);
        return block[0];
    };
    for (const auto& c : cases) {
        EXPECT_EQ(std::abs(clipped(c.first, {})), kLevel);
        EXPECT_NEAR(clipped(c.again, {.iteration = 2, .progress = c.progress}), c.expected, 0.01) << c.first;
    }
}

}  // namespace
