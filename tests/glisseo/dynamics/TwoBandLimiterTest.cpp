#include <gtest/gtest.h>

#include "glisseo/dynamics/TwoBandLimiter.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

std::vector<int32_t> Limit(CTwoBandLimiter& limiter, double lowLevel, double highLevel, int block) {
    const Rows parts = {signals::ToInt(signals::Sine(9600, 60, 48000, lowLevel)),
                        signals::ToInt(signals::Sine(9600, 3000, 48000, highLevel))};
    return RunInBlocks(parts, 1, block, [&](auto in, auto out, int n) { limiter.Process(in, in + 1, out, 1, n); })[0];
}

}  // namespace

TEST(TwoBandLimiter, HoldsTheCeilingAndLetsTheBassGiveWay) {
    for (const int block : {3, 64, 200, 512}) {
        CTwoBandLimiter limiter;
        limiter.Init(512, 1, nullptr);
        const std::vector<int32_t> out = Limit(limiter, 100000, 100000, block);
        EXPECT_NEAR(std::ranges::max(out), 32700, 250) << block;
        const auto minima = limiter.GetChannel(0)->minima;
        EXPECT_LT(minima.low, minima.high * 0.8) << block;
        EXPECT_LT(minima.overall, minima.low) << block;

        Limit(limiter, 10000, 10000, block);
        EXPECT_GT(limiter.GetChannel(0)->GetDrive(), 32700) << block;
    }
}
