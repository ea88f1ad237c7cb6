#include <vector>

#include <gtest/gtest.h>

#include "nfcommonlib/audio/samples/DelayCalculator.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"

namespace {

// Whether a FIFO that starts with this much silence always has a block to read.
bool NeverRunsShort(int delay, int readSize, int writeSize) {
    int64_t written = delay, read = 0, arrived = 0;
    for (int i = 0; i < 10000; ++i) {
        arrived += readSize;  // both sides run on one clock
        while (arrived >= writeSize) {
            arrived -= writeSize;
            written += writeSize;
        }
        if (written - read < readSize) return false;
        read += readSize;
    }
    return true;
}

}  // namespace

TEST(DelayCalculator, GivesTheLeastSilenceThatIsEnough) {
    const struct {
        int size, base, delay;
    } cases[] = {{768, 768, 0}, {512, 768, 512}, {64, 768, 704}, {480, 768, 672}, {1000, 768, 1528}, {1536, 768, 0}};
    for (const auto& c : cases) {
        const int delay = CDelayCalculatorGlobal::Lookup(c.size, c.base);
        EXPECT_EQ(delay, c.delay) << c.size;
        if (c.size >= c.base) continue;
        EXPECT_TRUE(NeverRunsShort(delay, c.size, c.base)) << c.size;
        EXPECT_FALSE(NeverRunsShort(delay - 1, c.size, c.base)) << c.size;
    }
    CDelayCalculator calculator;
    calculator.SetBase(768);
    EXPECT_TRUE(calculator.SetBlockSize(512));
    EXPECT_FALSE(calculator.SetBlockSize(512));
    EXPECT_EQ(calculator.GetDelay(), 512);
}

TEST(SampleBuffers, ScaleMixAndClip) {
    std::vector<int32_t> samples = {-3, 8388608, -9000000, 5};
    int32_t* channels[] = {samples.data()};
    ScaleChannelsQ12(channels, 1, 1, 2048);
    EXPECT_EQ(samples[0], -2);
    EXPECT_TRUE(ClipToInt24(channels, 1, 4));
    EXPECT_EQ(samples, (std::vector<int32_t>{-2, 8388607, -8388608, 5}));
    EXPECT_FALSE(ClipToInt24(channels, 1, 4));

    const std::vector<int32_t> more = {2147483647, 4096, -1, 0};
    AddScaledInt32Buffer(samples.data(), more.data(), 2048, 3);
    EXPECT_EQ(samples, (std::vector<int32_t>{1073741821, 8390655, -8388609, 5}));
}
