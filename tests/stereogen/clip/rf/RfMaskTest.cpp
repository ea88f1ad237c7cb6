#include <memory>

#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/clip/rf/MaskSchedule.h"
#include "stereogen/clip/rf/RfSpectrumLimiter.h"
#include "stereogen/clip/rf/SlewLimiter.h"
#include "stereogen/clip/rf/SpectralFilterModule.h"
#include "stereogen/settings/GeneratorClipSettings.h"

namespace {

constexpr int kCells = 4096, kSamples = 16 * kCells;

// A composite without window, at 16 times 38.4 kHz.
class RfMaskTest : public testing::Test {
protected:
    RfMaskTest() {
        mask.update_mask({.fft_order = 12, .sample_rate = 38400}, {{.short_mask = false}});
        slew.update_table({.floor = 0.25f, .exponent = 1, .speed = 1, .passes = 5, .sample_rate = 38400});
    }

    void AddTone(double hz, double deviation_khz, int begin = 0, int end = kSamples) {
        for (int i = begin; i < end; ++i) {
            composite[i] +=
                static_cast<float>(deviation_khz / 75 * 4096 * std::sin(2 * std::numbers::pi * hz * i / 614400));
        }
    }

    SpectralFilterModule::Measurement Of(BlockPart part) const {
        return {.part = part, .composite = composite.data(), .weights = ones.data(), .dense = true};
    }
    float Worst(int begin = 0, int end = kCells) const {
        return *std::max_element(excess.cells() + begin, excess.cells() + end);
    }

    std::vector<float> composite = std::vector<float>(kSamples), ones = std::vector<float>(kSamples, 1.0f);
    SpectralFilterModule mask;
    SlewLimiter slew;
    RfExcess excess;
};

// The sidebands of a tone are Bessel functions of its modulation index.
TEST_F(RfMaskTest, FindsTheSidebandsOfAnOvermodulatedTone) {
    AddTone(15000, 75);
    mask.measure_long(Of(kWholeBlock), excess);
    EXPECT_EQ(Worst(), RfExcess::kNone);
    AddTone(15000, 15);
    mask.measure_long(Of(kWholeBlock), excess);
    EXPECT_NEAR(Worst(), 1.34, 0.03);
    mask.measure_short(Of(kWholeBlock), excess);
    EXPECT_NEAR(Worst(), 1.28, 0.03);
    GeneratorClipSettings settings{{.short_mask = false}};
    settings.mask_reference = -6.02f;
    mask.update_mask({.fft_order = 12, .sample_rate = 38400}, settings);
    mask.measure_short(Of(kWholeBlock), excess);
    EXPECT_NEAR(Worst(), 2.56, 0.06);
}

TEST_F(RfMaskTest, MarksABurstWhereItIsAndOnlyInItsOwnHalf) {
    AddTone(15000, 100, 16 * 3000, 16 * 3100);
    for (const BlockPart part : {kWholeBlock, kSecondHalf}) {
        mask.measure_short(Of(part), excess);
        EXPECT_GT(excess.cells()[3050], 1.5);
        EXPECT_LT(std::max(Worst(0, 2990), Worst(3110)), 1);
    }
    RfExcess first;
    mask.measure_short(Of(kFirstHalf), first);
    EXPECT_LT(*std::max_element(first.cells(), first.cells() + kCells), 1);
}

TEST_F(RfMaskTest, SlewLimiterNarrowsTheSpectrumAndSparesTheRest) {
    AddTone(1000, 30);
    AddTone(50000, 45, 16 * 1000, 16 * 1200);
    const auto before = composite;
    mask.measure_short(Of(kWholeBlock), excess);
    const float at_first = Worst();
    ASSERT_GT(at_first, 1.5);
    for (int pass = 0; pass < 4; ++pass) {
        slew.slew_clip_pass(kWholeBlock, 12, composite.data(), ones.data(), excess, 1, SlewLimiter::Lowering::early);
        mask.measure_short(Of(kWholeBlock), excess);
    }
    EXPECT_LT(Worst(), 1.1);
    EXPECT_TRUE(std::equal(before.begin(), before.begin() + 16 * 985, composite.begin()));
    EXPECT_TRUE(std::equal(before.begin() + 16 * 1215, before.end(), composite.begin() + 16 * 1215));
}

TEST_F(RfMaskTest, LatePassesLowerTheLevelByRootsOfTheExcess) {
    using enum SlewLimiter::Lowering;
    std::fill_n(excess.cells(), kCells, 16.0f);
    for (const auto& [lowering, level] :
         {std::pair{early, 1600.0f}, {root4, 800.0f}, {root2, 400.0f}, {full, 100.0f}}) {
        std::fill(composite.begin(), composite.end(), 1600.0f);
        slew.slew_clip_pass(kWholeBlock, 12, composite.data(), ones.data(), excess, 1, lowering);
        EXPECT_EQ(composite[kSamples / 2], level);
    }
}

TEST(MaskSchedule, MeasuresFiveOfEightIterationsAndTheLastOfThemDensely) {
    const auto plan = [](const MaskSchedule& schedule) {
        std::string text;
        for (int iteration = 1; iteration <= schedule.iterations; ++iteration) {
            const MaskSchedule::Step step = schedule.step(iteration);
            text += !step.measure ? '-' : step.dense ? 'D' : step.shifted ? 's' : 'm';
        }
        return text;
    };
    EXPECT_EQ(plan({.iterations = 8, .first_with_slew = 3}), "--msmsD-");
    EXPECT_EQ(plan({.iterations = 8, .first_with_slew = 3, .effort = 0}), "--D-----");
    EXPECT_EQ(plan({.iterations = 8, .first_with_slew = 3, .short_frames = false}), "mmmsmsDm");
    EXPECT_EQ(plan({.iterations = 12, .first_with_slew = 4, .weighted = false}), "---msmsmsmD-");
}

TEST(RfSpectrumLimiter, LowersAWideSpectrumAndLeavesANarrowOneAlone) {
    const GeneratorClipSettings settings{{.short_mask = false}};
    for (const auto& [deviation_khz, gain] : {std::pair{70.0, 1.0}, {90.0, 0.93}}) {
        ChainBlockBench bench;
        const auto limiter = std::make_unique<RfSpectrumLimiter>();
        const auto tone = ChainBlockBench::Sine(15000, deviation_khz / 75);
        for (int block = 0; block < 10; ++block) {  // the ring goes round
            bench.NextBlock(tone, tone);
            const auto before = bench.Copy();
            limiter->limit_rf_spectrum(settings, bench.record, bench.rows.data(), bench.encoder, false);
            if (gain == 1) {
                ASSERT_EQ(bench.Copy(), before);
            } else if (block > 0) {
                ASSERT_NEAR(bench.rows[2049] / before[2049], gain, 0.01) << block;
            }
        }
    }
}

}  // namespace
