#include <numeric>

#include "glisseo/mixing/Delay.h"
#include "support/AnyBlocks.h"

namespace {

// Runs a counting stream through and expects it back later, with silence before it.
void ExpectDelay(CDelay& delay, int samples) {
    std::vector<int32_t> input(5000);
    std::iota(input.begin(), input.end(), 1);
    std::vector<int32_t> expected(input.size());
    std::copy(input.begin(), input.end() - samples, expected.begin() + samples);
    for (const bool inPlace : {false, true})
        for (const int blockLength : {1, 97, 5000}) {
            delay.SetResetFlag();
            const Rows output =
                RunInBlocks({input, input}, 2, blockLength, [&](int32_t** in, int32_t** out, int count) {
                    if (!inPlace) return delay.ProcessAll(in, out, count);
                    delay.ProcessInPlace(in, count);
                    for (int c = 0; c < 2; ++c) std::copy_n(in[c], count, out[c]);
                });
            EXPECT_TRUE(output == Rows({expected, expected})) << samples << " in " << blockLength;
        }
}

}  // namespace

TEST(Delay, DelaysWithinItsRoom) {
    CDelay delay;
    delay.SetSize(100, 2);
    EXPECT_EQ(delay.GetRingSize(), 128);
    EXPECT_EQ(delay.GetDelay(), 100);  // the maximum until told otherwise
    const struct { int wanted, got; } cases[] = {{0, 0}, {1, 1}, {127, 127}, {1000, 127}, {-3, 0}};
    for (const auto& each : cases) {
        delay.SetDelay(each.wanted);
        EXPECT_EQ(delay.GetDelay(), each.got);
        ExpectDelay(delay, each.got);
    }
    delay.SetDelayGrowing(128);
    ExpectDelay(delay, 128);
    delay.SetBypass(true);
    ExpectDelay(delay, 0);
    delay.SetBypass(false);
    delay.SetSizeAndDelay(1024, 2);
    EXPECT_EQ(delay.GetRingSize(), 2048);
    ExpectDelay(delay, 1024);
}
