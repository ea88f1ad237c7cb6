#include <gtest/gtest.h>

#include "stereogen/clip/engine/EngineBench.h"

namespace {

class IdleCeilingClipperTest : public testing::Test {
protected:
    static constexpr float kLevel = 1000;

    // A block of one value under a flat ceiling.
    float ClipConstant(float value, const IdleClipRound& round) {
        block.assign(4 * bench.size, value);
        clipper.clip_to_ceiling_1x(block.data(), flat.data(), kLevel, round);
        return block[0];
    }

    EngineBench bench{8};
    IdleCeilingClipper clipper{bench.core.context()};
    const std::vector<float> flat = std::vector<float>(256, 1);
    std::vector<float> block;
};

TEST_F(IdleCeilingClipperTest, FoldsBackOnlyInShortSymmetricRuns) {
    const IdleClipRound round{.fold_back_floor = 900};
    EXPECT_EQ(ClipConstant(1050, round), 1000);
    bench.core.settings.extra_passes = 2;
    EXPECT_EQ(ClipConstant(1050, round), 950);
    EXPECT_EQ(ClipConstant(-1500, round), -900);
    EXPECT_EQ(ClipConstant(1050, {}), 1000);
    bench.core.settings.ceiling_negative = 0.5f;
    EXPECT_EQ(ClipConstant(-1050, round), -500);
}

TEST_F(IdleCeilingClipperTest, ScalesADcBandDownToTheCeiling) {
    EXPECT_FLOAT_EQ(ClipConstant(-4000, {.dc_form = true}), -1000);
    EXPECT_EQ(ClipConstant(900, {.dc_form = true}), 900);
}

TEST_F(IdleCeilingClipperTest, HalvesAtFourTimesTheRateEqualTheWholeBlock) {
    const auto clip_twice = [&](std::initializer_list<BlockPart> parts) {
        std::vector<float> signal;
        for (const int iteration : {1, 2}) {
            signal = signals::Noise(4 * bench.size, 2 * kLevel / static_cast<float>(iteration));
            for (const auto part : parts) {
                clipper.clip_to_ceiling(signal.data(), bench.core.ceiling(), kLevel, {{iteration, 1}, part});
            }
        }
        return signal;
    };
    const std::vector<float> whole = clip_twice({kWholeBlock});
    EXPECT_EQ(clip_twice({kFirstHalf, kSecondHalf}), whole);
    for (int i = 0; i < 4 * bench.size; ++i) ASSERT_LE(std::abs(whole[i]), kLevel * bench.core.ceiling()[i / 4]) << i;
}

TEST(AdaptiveClipper, RidesTheGainAroundBassButNotAroundASpike) {
    EngineBench bench;
    AdaptiveClipper clipper(bench.core.context());
    const std::vector<float> flat(4096, 1);
    std::vector<float> signal(4096, 500);
    signal[1000] = 1020;
    std::fill_n(signal.begin() + 2000, 100, 2000);
    clipper.adaptive_clip(signal.data(), flat.data(), 1000, 1);
    EXPECT_LE(vec::largest(signal.data(), 4096), 1000.01f);
    EXPECT_EQ(signal[995], 500);
    EXPECT_EQ(signal[1005], 500);
    EXPECT_LT(signal[2150], 300) << "still releasing";
    EXPECT_EQ(signal[4000], 500);
}

}  // namespace
