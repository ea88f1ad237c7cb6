#include <gtest/gtest.h>

#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/idle/modules/BassProtection.h"
#include "support/Signals.h"

namespace {

using Bench = ChainBlockBench;
using Samples = std::vector<std::complex<float>>;
constexpr double kBassHz = 37.5, kToneHz = 1500;  // whole periods in a block

Samples Block(Bench& bench, double bass, double tone) {
    bench.NextBlock([=](double t) { return Bench::Sine(kBassHz, bass)(t) + Bench::Sine(kToneHz, tone)(t); },
                    Bench::Sine(kToneHz, tone));
    Samples samples;
    for (int i = 0; i < Bench::kSize; ++i) samples.emplace_back(bench.rows[i], bench.rows[Bench::kRow + i]);
    return samples;
}

double GainDb(const Samples& after, const Samples& before, double hz) {
    const auto level = [hz](const Samples& samples) {
        std::vector<float> left;
        for (const std::complex<float>& sample : samples) left.push_back(sample.real());
        return std::abs(signals::Line(left, hz, Bench::kRate));
    };
    return signals::Db(level(after) / level(before));
}

TEST(BassProtection, HoldsLoudBassAndRaisesQuietBassButLeavesTheRest) {
    struct Case {
        const char* name;
        BassSettings settings;
        float levelOffset;
        double bass, gainDb;
    };
    // A sine that is clipped at half its height keeps 61 % of itself. The boost's split passes 70 % of this bass.
    const Case cases[] = {
        {"inside", {.level = 100}, 0, 0.5, 0},
        {"twice the level", {.level = 50}, 0, 1, -4.3},
        {"the same by the drive", {.level = 100}, 1, 1, -4.3},
        {"two stages", {.second_stage = true, .level = 50}, 0, 1, -4.9},
        {"boost", {.level = 100, .boost = 100}, 0, 0.01, 2.9},
    };
    Bench bench;
    std::vector<float> spectrum(2 * Bench::kRow);
    for (const Case& test : cases) {
        const Samples before = Block(bench, test.bass, 0.2);
        Samples after = before;
        BassProtection module;
        module.level_offset = test.levelOffset;
        module.process(test.settings, bench.scratch, bench.record, spectrum.data(), after.data());
        EXPECT_NEAR(GainDb(after, before, kBassHz), test.gainDb, 0.4) << test.name;
        EXPECT_NEAR(GainDb(after, before, kToneHz), 0, 0.01) << test.name;
    }
    EXPECT_EQ(BassProtection::boost_gain({}), 1);
    EXPECT_NEAR(BassProtection::boost_gain({.boost = 100}), 1 + (std::numbers::pi / 2 - 1) * 1.4, 1e-3);
}

TEST(Loudness2, LowersWhatGrewAndRaisesWhatWasNearlyLost) {
    Bench bench;
    const Samples reference = Block(bench, 0, 0.2);
    Loudness2 module;
    module.set_fft_order(Bench::kOrder);
    for (const auto& [factor, result] : {std::pair(1.0f, 1.0), {2.0f, 1.0}, {0.5f, 0.5}, {0.25f, 0.5}, {0.1f, 0.3}}) {
        Samples processed = reference;
        for (std::complex<float>& sample : processed) sample *= factor;
        module.compStep(bench.scratch, *bench.record.pool, processed.data(), reference.data(), processed.data());
        EXPECT_NEAR(GainDb(processed, reference, kToneHz), signals::Db(result), 0.01) << factor;
    }
}

}  // namespace
