#include <gtest/gtest.h>

#include "EngineBench.h"

namespace {

using Bench = EngineBench;
constexpr BlockFormat kFormat;

TEST(BandShapes, CrossoverHandsOnTheUpperPartAndKeepsTheSum) {
    std::vector<float> from = Bench::Signal(12, {{150, 0.2}, {600, 0.2}, {3000, 0.2}}), to(4096), work(4098);
    move_above_crossover(kFormat, from.data(), to.data(), 300, 900, work.data());
    const double share = 32.0 / 65;  // 600 Hz is half way up a flank of 64 bins
    const std::vector<float> lower = Bench::Signal(12, {{150, 0.2}, {600, 0.2 * (1 - share)}});
    const std::vector<float> upper = Bench::Signal(12, {{600, 0.2 * share}, {3000, 0.2}});
    for (int i = 0; i < 4096; ++i) {
        ASSERT_NEAR(from[i], lower[i], 0.05) << i;
        ASSERT_NEAR(to[i], upper[i], 0.05) << i;
    }
    EXPECT_TRUE(band_limit({8, 48000}, from.data(), work.data(), BandEdges::below(250, 350))) << "only DC is left";
    EXPECT_FALSE(band_limit(kFormat, from.data(), work.data(), BandEdges::below(250, 350)));
}

TEST(BassCeiling, FallsFromItsMaximumToItsMinimumAsTheMidsGetLouder) {
    for (const auto& [mid_level, factor] : {std::pair{0.0, 0.91}, {0.3, 0.816}, {0.8, 0.71}}) {
        Bench bench;
        bench.core.settings.skip_passes = true;
        const std::vector<float> output = bench.Run(Bench::Signal(15, {{60, 2}, {1500, mid_level}}));
        EXPECT_NEAR(bench.core.bass.bass_clip_factor, factor, 0.005) << mid_level;
        EXPECT_EQ(bench.core.bass.bass_clip_factor_lifted, bench.core.bass.bass_clip_factor);
        EXPECT_NEAR(Bench::LevelDb(output, 60), signals::Db(factor) + 1, 0.7) << "a squarer wave of that peak";
    }
}

TEST(BassCeiling, LetsANewHitPassForTheLookAheadTime) {
    constexpr int kOnset = 9600, kMs = 38;
    std::vector<float> hit = Bench::Signal(15, {{80, 1.5}});
    std::fill_n(hit.begin(), kOnset, 0.0f);
    const auto peak_after = [&](float lookahead_seconds, int ms) {
        Bench bench;
        ClipCoreSettings& settings = bench.core.settings;
        settings.protection_threshold = settings.clip_threshold = 0.6f;
        settings.punch_duration = lookahead_seconds;
        const std::vector<float> output = bench.Run(hit);
        return Bench::Peak(std::span(output).subspan(kOnset - bench.size / 2 + ms * kMs, 13 * kMs));
    };
    EXPECT_GT(peak_after(0.04f, 15), 0.92);
    EXPECT_GT(peak_after(1, 15), 0.92) << "longer than the history holds";
    EXPECT_LT(peak_after(0, 15), 0.8);
    EXPECT_LT(peak_after(0.04f, 100), 0.8);
}

TEST(BandGains, AllowanceIsTakenBackWhenBassModulatesTheMidsOrTrebleIsDull) {
    const auto gains_for = [](const std::vector<float>& signal) {
        Bench bench;
        bench.Run(signal);
        return bench.core.masks.gains;
    };
    const BandGains bright = gains_for(Bench::Signal(13, {}, 1));
    EXPECT_EQ(bright.mid_im_factor, 1.5f);
    EXPECT_EQ(bright.high_energy_factor, 1.5f);
    const BandGains modulated = gains_for(Bench::Signal(13, {{60, 1}, {1500, 0.6}, {2100, 0.6}}));
    EXPECT_EQ(modulated.band_gain_low, 1.5f);
    EXPECT_EQ(modulated.mid_im_factor, 1);
    EXPECT_EQ(modulated.high_energy_factor, 1);
}

TEST(SegmentLimiter, LevelsTrebleThatTheBassChopsUp) {
    Bench bench;
    const std::vector<float> reference = bench.Windowed(Bench::Signal(12, {{7000, 0.4}}));
    const auto peaks_after = [&](float dip) {
        std::vector<float> candidate = reference, target = reference;
        for (int i = 0; i < bench.size; ++i) candidate[i] *= i % 400 < 150 ? dip : 1;
        bench.core.segments.analyse_segments(reference.data(), candidate.data(), target.data());
        bench.core.segments.limit_highs(candidate.data(), 5500);
        const auto crest = [](std::span<const float> signal) { return Bench::Peak(signal.subspan(2230, 100)); };
        return std::pair{crest(target) / crest(reference), crest(candidate) / crest(reference)};
    };
    EXPECT_NEAR(peaks_after(1).first, 1, 1e-4);
    EXPECT_NEAR(peaks_after(1).second, 1, 1e-4);
    EXPECT_NEAR(peaks_after(0.5f).first, 0.43, 0.05) << "clipped to the energy of the dips";
    EXPECT_NEAR(peaks_after(0.5f).second, 0.43, 0.05);
}

}  // namespace
