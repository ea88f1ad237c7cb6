#include <algorithm>
#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "glisseo/fft/FftInstance.h"
#include "glisseo/idle/FftArbitraryFilterGenerator.h"
#include "glisseo/idle/FftDelayCompensation.h"

namespace {

TEST(FftArbitraryFilterGenerator, FollowsMagnitudesWithConstantDelay) {
    constexpr int kLength = 256;
    CFFT_Arbitrary_Filter_Generator generator;
    generator.SetOrder(8, 3);
    std::vector<float> slope(kLength / 2 + 1);
    for (size_t i = 0; i < slope.size(); ++i) slope[i] = static_cast<float>(i) / 64;
    generator.MakeKernelFromMagnitude(slope);
    generator.MakeKernelFromMagnitude(std::vector<float>(slope.size(), 1.0f));

    // All magnitudes 1: a pure delay by half the length.
    CFFT_Instance instance(8);
    std::vector<float> block(kLength);
    block[3] = 1;
    instance.FeedFloat(block.data());
    instance.Multiply(generator.GetKernel(0));
    instance.OutputFloat(block.data());
    for (size_t i = 0; i < block.size(); ++i) EXPECT_NEAR(block[i], i == 3 + kLength / 2 ? 1 : 0, 1e-5) << i;

    EXPECT_EQ(generator.GetKernel(3), generator.GetKernel(0));
    const float* const older = generator.GetKernel(1);
    for (const size_t bin : {20, 64, 100})  // the kernel has two for each magnitude
        EXPECT_NEAR(std::hypot(older[4 * bin], older[4 * bin + 1]), slope[bin], 0.01) << bin;
}

TEST(FftDelayCompensation, DelaysByHalfABlock) {
    CFFT_DelayCompensation delay;
    delay.Init(3);
    std::vector<float> out;
    for (int start = 0; start < 32; start += 8) {
        for (int i = 0; i < 8; ++i) out.push_back(static_cast<float>(start + i + 1));
        delay.Process(out.data() + start);
    }
    for (int i = 0; i < 32; ++i) EXPECT_EQ(out[static_cast<size_t>(i)], std::max(0, i + 1 - 4));
}

}  // namespace
