#include <algorithm>
#include <array>

#include <gtest/gtest.h>

#include "glisseo/fft/FftFilterGenerator.h"
#include "glisseo/fft/FftInstance.h"
#include "glisseo/fft/FftSimpleFilter.h"
#include "support/Signals.h"

namespace {

using namespace signals;

constexpr int kOrder = 6, kBlock = 1 << kOrder;

double KernelGain(const float* kernel, int order, double frequency) {  // at the nearest bin; the rate is 1
    const auto bin = static_cast<size_t>(std::lround(frequency * (2 << order)));
    return std::hypot(kernel[2 * bin], kernel[2 * bin + 1]);
}

TEST(FftInstance, ConvolvesLikeTheDirectSum) {
    CFFT_Filter_Generator generator(kOrder);
    const std::vector<float> taps = Noise(kBlock + 1, 1, 7), signal = Noise(8 * kBlock, 1e6f);
    const FftKernel kernel = generator.MakeKernelFromTaps(taps);
    CFFT_Instance instance(kOrder);
    for (int start = 0; start < 8 * kBlock; start += kBlock) {
        std::array<float, kBlock> out{};
        instance.FeedFloat(signal.data() + start);
        instance.Multiply(kernel.get());
        instance.OutputFloat(out.data());
        for (int i = 0; i < kBlock; ++i) {
            double direct = 0;
            for (int k = 0; k <= std::min(kBlock, start + i); ++k)
                direct +=
                    static_cast<double>(taps[static_cast<size_t>(k)]) * signal[static_cast<size_t>(start + i - k)];
            ASSERT_NEAR(out[static_cast<size_t>(i)], direct, 2) << start + i;  // of some 1e7
        }
    }
}

// Also at half the sample rate and beyond the range of the integers.
TEST(FftInstance, SingleTapReturnsTheBlock) {
    CFFT_Filter_Generator generator(kOrder);
    const FftKernel unity = generator.MakeKernelFromTaps(std::array{1.0f});
    const FftKernel loud = generator.MakeKernelFromTaps(std::array{1000.0f});
    CFFT_Instance instance(kOrder);
    std::array<int32_t, kBlock> in{}, out{};
    for (size_t i = 0; i < in.size(); ++i) in[i] = i % 2 == 0 ? 8000000 : -7000000;
    instance.FeedInt(in.data());
    instance.Multiply(unity.get());
    instance.OutputInt(out.data());
    for (size_t i = 0; i < in.size(); ++i) EXPECT_NEAR(out[i], in[i], 2);
    instance.Multiply(loud.get());
    instance.OutputInt(out.data());
    EXPECT_EQ(out[0], INT32_MAX);
    EXPECT_EQ(out[1], INT32_MIN);
}

TEST(FftFilterGenerator, DesignsHaveTheirPassAndStopBands) {
    constexpr int kLongOrder = 9;
    CFFT_Filter_Generator& generator = *CFFT_FilterGenMgr::GetGenerator(kLongOrder);
    struct Case {
        int kind;
        std::vector<double> pass, stop;
    };
    const std::vector<Case> cases = {{CFFT_Filter_Generator::kLowPass, {0, 0.05, 0.09}, {0.11, 0.2, 0.5}},
                                     {CFFT_Filter_Generator::kHighPass, {0.31, 0.4, 0.5}, {0, 0.1, 0.29}},
                                     {CFFT_Filter_Generator::kBandPass, {0.11, 0.2, 0.29}, {0, 0.09, 0.31, 0.5}},
                                     {CFFT_Filter_Generator::kBandStop, {0, 0.09, 0.31, 0.5}, {0.11, 0.2, 0.29}}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.kind);
        const FftKernel kernel = generator.DesignFilter(c.kind, 4800, 14400, 48000, 2);
        for (const double f : c.pass) EXPECT_NEAR(Db(KernelGain(kernel.get(), kLongOrder, f) / 2), 0, 0.01) << f;
        for (const double f : c.stop) EXPECT_LT(Db(KernelGain(kernel.get(), kLongOrder, f) / 2), -72) << f;
    }
    EXPECT_FALSE(generator.DesignFilter(4, 4800, 14400, 48000));
    EXPECT_FALSE(CFFT_FilterGenMgr::GetGenerator(4));

    const FftKernel two = generator.DesignTwoBandPass(4800, 9600, 14400, 19200, 48000, 3, 0.5);
    EXPECT_NEAR(KernelGain(two.get(), kLongOrder, 0.15), 3, 0.01);
    EXPECT_NEAR(KernelGain(two.get(), kLongOrder, 0.25), 0, 0.01);
    EXPECT_NEAR(KernelGain(two.get(), kLongOrder, 0.35), 0.5, 0.01);
}

class FftSimpleFilterTest : public testing::TestWithParam<int> {};

// Whatever the lengths of the calls, and in place too.
TEST_P(FftSimpleFilterTest, DelayIsAlwaysTheSame) {
    CFFT_Filter_Generator generator(kOrder);
    CFFT_SimpleFilter filter;
    filter.Init(kOrder, GetParam(), 2, generator.DesignLowPass(12000, 48000, 1000000).get(), false);
    std::vector<int32_t> left(1000), right(1000);
    left[5] = right[205] = 1000;
    for (int start = 0; start < 1000;) {
        const int count = std::min(GetParam(), 1000 - start);
        void* const buffers[] = {left.data() + start, right.data() + start};
        filter.Process(buffers, buffers, count);
        start += count;
    }
    EXPECT_EQ(filter.GetDelay(), kBlock + kBlock / 2);
    EXPECT_EQ(std::ranges::max_element(left) - left.begin(), 5 + filter.GetDelay());
    EXPECT_EQ(std::ranges::max_element(right) - right.begin(), 205 + filter.GetDelay());
}

INSTANTIATE_TEST_SUITE_P(CallLengths, FftSimpleFilterTest, testing::Values(1, 37, 64, 480, 1000));

TEST(FftSimpleFilter, TakesANewKernelWithTheNextBlock) {
    CFFT_Filter_Generator generator(kOrder);
    CFFT_SimpleFilter filter;
    filter.Init(kOrder, kBlock, 1, generator.MakeKernelFromTaps(std::array{1.0f}).get(), true);
    std::vector<float> block(kBlock, 1.0f);
    void* const buffers[] = {block.data()};
    filter.Process(buffers, buffers, kBlock);
    filter.SetKernel(generator.MakeKernelFromTaps(std::array{2.0f}).get());
    filter.Process(buffers, buffers, kBlock);  // gives out the first block, filters its own zeros
    EXPECT_NEAR(block[10], 1, 1e-5);
    std::ranges::fill(block, 1.0f);
    filter.Process(buffers, buffers, kBlock);
    filter.Process(buffers, buffers, kBlock);
    EXPECT_NEAR(block[10], 2, 1e-5);
}

}  // namespace
