#include <utility>

#include <gtest/gtest.h>

#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/modules/image/MultipathStereo.h"
#include "support/AllocationCounter.h"
#include "support/Signals.h"

namespace {

using Bench = ChainBlockBench;
constexpr double kPi = std::numbers::pi;

// Amplitude and phase of a line in one row; the sines of the bench have the amplitude of their level.
std::complex<double> Line(const Bench& bench, int row, double hz) {
    const auto mean = signals::Line(std::span(bench.masks.window, Bench::kSize), 0, Bench::kRate) / 2.0;
    return signals::Line(std::span(bench.rows.data() + row, Bench::kSize), hz, Bench::kRate) / mean / 32768.0;
}

Bench::Signal Chord(double delaySeconds) {
    return [=](double seconds) {
        double sum = 0;
        for (const double hz : {431, 1117, 2311, 4099, 6473, 8887, 12011})
            sum += 0.1 * std::sin(2 * kPi * hz * (seconds - delaySeconds));
        return sum;
    };
}

TEST(MultipathStereo, FindsADelayBetweenTheChannelsAndTakesItOutAsFarAsItMay) {
    ASSERT_TRUE(FftSpecTable::setup());
    struct Case {
        double delayUs, largestDelay, leftOverUs;
    };
    for (const Case& test : {Case{100, 60, 0}, Case{-40, 60, 0}, Case{0, 60, 0}, Case{80, 20, 80 - 66.9}}) {
        Bench bench;
        const PhaseCorrectionSettings settings{
            .on = true, .largest_delay = static_cast<float>(test.largestDelay), .speed = 4};
        Remembered<AlignmentMemory> memory;
        MultipathStereo module(settings, memory);
        for (int block = 0; block < 14; ++block) {
            bench.NextBlock(Chord(0), Chord(test.delayUs * 1e-6));
            const long allocations = AllocationCount();
            module.process(bench.record, bench.rows.data());
            ASSERT_EQ(AllocationCount(), allocations);
        }
        const double lag = std::arg(Line(bench, 0, 2311) / Line(bench, Bench::kRow, 2311));
        EXPECT_NEAR(lag / (2 * kPi * 2311) * 1e6, test.leftOverUs, 10) << test.delayUs;
    }
}

TEST(MultipathStereo, ShowsWhatEachSearchModeFindsUntilItIsReset) {
    ASSERT_TRUE(FftSpecTable::setup());
    using Mode = ChannelAligner::SearchMode;
    const double slopePerUs = 2 * kPi * Bench::kRate / Bench::kSize * 1e-6;
    float foundBefore = 0;
    for (const Mode mode : {Mode::fine, Mode::medium, Mode::coarse}) {
        Bench bench;
        const PhaseCorrectionSettings settings{.on = true};
        const MultipathSettings shape;
        Remembered<AlignmentMemory> memory;
        const AlignmentMemory& shown = memory.at_rest();
        MultipathStereo module(settings, memory, &shape);
        module.set_search_mode(mode);
        bench.NextBlock(Chord(0), Chord(60e-6));
        module.process(bench.record, bench.rows.data(), MultipathStereo::CleanUp::none);
        EXPECT_TRUE(shown.align_ran && shown.detected && shown.history_updated);
        EXPECT_NEAR(shown.detected_slope / slopePerUs, 60, 15);
        EXPECT_NE(std::exchange(foundBefore, shown.detected_slope), shown.detected_slope);
        EXPECT_NEAR(shown.applied_history[0] / slopePerUs, 0.67, 0.01);
        EXPECT_NEAR(shown.slope_limit / slopePerUs, 200.6, 0.1);

        module.Reset();
        EXPECT_FALSE(shown.history_updated);
        EXPECT_EQ(shown.applied_history[0], AlignmentMemory::kNotYet);
        EXPECT_EQ(module.measures().decorrelation, 0);
        EXPECT_GT(shown.offset_state, 0);
    }
}

TEST(MultipathStereo, ShapesLevelsAndPhases) {
    struct Case {
        const char* name;
        MultipathSettings settings;
        double hz, left, right, degrees;  // afterwards; before they are 0.4, 0.2 and 60
    };
    const Case cases[] = {
        {"neutral", {}, 1500, 0.4, 0.2, 60},
        {"switched off", {.phase_blend = 0, .width = 1, .features_on = false}, 1500, 0.4, 0.2, 60},
        {"one phase", {.phase_blend = 0}, 1500, 0.4, 0.2, 0},
        {"no spread", {.level_spread = 0}, 1500, 0.3, 0.3, 60},
        {"turned", {.rotation = 0.25f}, 1500, 0.4, 0.2, 105},
        {"narrow", {.width = -1}, 1500, 0.2, 0.2, 60},
        {"wide", {.width = 0.5f}, 1500, 0.3, 0.1, 60},
        {"equalised", {.equalize = true}, 1500, 0.4, 0.4, 60},
        {"mono bass", {.mono_low = true, .mono_frequency = 300}, 150, 0.265, 0.265, 0},
        {"above the mono bass", {.mono_low = true, .mono_frequency = 300}, 1500, 0.4, 0.2, 60},
    };
    Bench bench;
    for (const Case& test : cases) {
        Remembered<AlignmentMemory> memory;
        const PhaseCorrectionSettings off;
        MultipathStereo module(off, memory, &test.settings);
        bench.NextBlock(Bench::Sine(test.hz, 0.4),
                        [&](double t) { return 0.2 * std::sin(2 * kPi * test.hz * t - kPi / 3); });
        module.process(bench.record, bench.rows.data(), MultipathStereo::CleanUp::none);
        const auto left = Line(bench, 0, test.hz), right = Line(bench, Bench::kRow, test.hz);
        EXPECT_NEAR(std::abs(left), test.left, 0.005) << test.name;
        EXPECT_NEAR(std::abs(right), test.right, 0.005) << test.name;
        EXPECT_NEAR(std::arg(left / right) * 180 / kPi, test.degrees, 1) << test.name;
        EXPECT_NEAR(module.measures().level_difference_in, 1.0 / 3, 0.01) << test.name;
    }
}

TEST(BlockClipper, TakesOutWhatClippingAddedAndLeavesTheTone) {
    constexpr int kSize = 4096, kRate = 48000;
    ASSERT_TRUE(FftSpecTable::setup());
    Bench bench;
    std::vector<float> reference(2 * Bench::kRow);
    const std::vector<float> tone = signals::Sine(kSize, 3000, kRate, 32768 * std::sqrt(2.0));
    for (const int row : {0, Bench::kRow}) std::ranges::copy(tone, reference.begin() + row);
    for (const bool enabled : {false, true}) {
        std::vector<float> clipped = reference;
        for (float& sample : clipped) sample = std::clamp(sample, -32767.0f, 32767.0f);
        BlockClipper clipper;
        clipper.clampEnabled = enabled;
        clipper.Process(*bench.record.pool, clipped.data(), reference.data(), 12, 0, 0, false);
        const auto levelDb = [&](double hz) {
            return signals::Db(std::abs(signals::Line(std::span(clipped).subspan(kSize / 4, kSize / 2), hz, kRate)) /
                               32768);
        };
        EXPECT_NEAR(levelDb(3000), 1.4, 0.1);
        if (enabled) {
            EXPECT_NEAR(levelDb(9000), -67.6, 0.1);
        } else {
            EXPECT_NEAR(levelDb(9000), -15.8, 0.2);
        }
    }
}

}  // namespace
