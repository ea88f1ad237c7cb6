#include <array>
#include <numeric>
#include <vector>

#include <gtest/gtest.h>

#include "nfcommonlib/idle/audio/SimpleMixers.h"

using Words = std::array<int32_t, 2>;

TEST(SimpleMixers, ShiftsSplitsAndNarrows) {
    const int16_t pairs[] = {-32768, 32767, -3, 5};
    Words left, right;
    CSimpleMixers::SetFromPairs(left.data(), right.data(), pairs, 2, 16);
    EXPECT_EQ(left, (Words{INT32_MIN, -3 * 65536}));
    CSimpleMixers::AddFromPairs(left.data(), right.data(), pairs, 2, -1);
    EXPECT_EQ(left, (Words{INT32_MAX - 16383, -3 * 65536 - 2}));
    EXPECT_EQ(right, (Words{32767 * 65536 + 16383, 5 * 65536 + 2}));

    using enum CSimpleMixers::Narrowing;
    const int32_t over = 0x123456, under = -257;
    for (const auto& [narrowing, expected] : {std::pair{From24Bits, Words{0x1234, -2}},
                                              {LowHalf, {0x3456, -257}},
                                              {HighHalf, {0x12, -1}},
                                              {Clamped, {32767, -257}}}) {
        int16_t out[2];
        CSimpleMixers::ToInt16Pairs(out, &over, &under, 1, narrowing);
        EXPECT_EQ((Words{out[0], out[1]}), expected);
    }
}

TEST(SimpleMixers, FloatsRoundAwayFromZeroAndAreNeverDenormal) {
    const float floats[] = {1, -1, 1.5f / 32768, -1.5f / 32768, 0.4f / 32768};
    std::array<int16_t, 5> shorts;
    CSimpleMixers::FloatToInt16(shorts.data(), floats, 5);
    EXPECT_EQ(shorts, (std::array<int16_t, 5>{32767, -32768, 2, -2, 0}));
    Words words;
    CSimpleMixers::FloatToInt24(words.data(), floats, 2);
    EXPECT_EQ(words, (Words{8388608, -8388608}));
    CSimpleMixers::FloatToInt32Inverted(words.data(), floats, 2);
    EXPECT_TRUE(words[0] < -2147483000 && words[1] > 2147483000);

    const std::vector<int32_t> silence(1000);
    std::vector<float> out(1000);
    CSimpleMixers::Int24ToFloat(out.data(), silence.data(), 1000);
    EXPECT_LE(std::ranges::count(out, 0.0f), 1);
    for (const float value : out) ASSERT_LE(std::abs(value), 6e-8);
}

TEST(SimpleMixers, DitherKeepsWhatLiesBetweenTheStepsAndRunsOnAcrossCalls) {
    const std::vector<int32_t> samples(20000, 1000 * 256 + 64);
    const int32_t* const channel = samples.data();
    std::vector<float> whole(20000), halves(20000);
    const int end = CSimpleMixers::Int24ToDitheredFloat(whole.data(), &channel, 1, 20000, 125000);
    const int middle = CSimpleMixers::Int24ToDitheredFloat(halves.data(), &channel, 1, 10000, 125000);
    EXPECT_EQ(CSimpleMixers::Int24ToDitheredFloat(&halves[10000], &channel, 1, 10000, middle), end);
    EXPECT_EQ(whole, halves);
    EXPECT_NEAR(std::accumulate(whole.begin(), whole.end(), 0.0) / 20000 * 32768, 1000.25, 0.02);
}
