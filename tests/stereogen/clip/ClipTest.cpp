#include <memory>

#include "stereogen/clip/Clip.h"
#include "stereogen/clip/ClipBench.h"
#include "support/Signals.h"

namespace {

using signals::Db;

struct Bench : ClipBench {
    Bench() { clip.top_frequency = 16400; }
    void Process() override { clip.multicore_process({record, memory, encoder}, rows.data()); }

    Clip clip{settings};
};

TEST(Clip, HoldsTheCompositeOfLoudProgrammeAndSparesQuietOne) {
    for (const bool protected_bass : {true, false}) {
        const auto bench = std::make_unique<Bench>();
        bench->settings.bass_protection_on = protected_bass;
        for (int block = 0; block < 3; ++block) {
            const auto before = bench->RunDense(2.5);
            EXPECT_LT(bench->CompositePeak(), 1.025) << block;  // the rest is left to the peak limiter
            EXPECT_GT(bench->LevelDb(before), -2.5) << block;
        }
        const auto before = bench->RunDense(0.3);
        EXPECT_LT(bench->LevelDb(before, true), -50);
    }
}

// Opposed treble puts the composite's power around 50 kHz, far out in the RF spectrum.
TEST(Clip, KeepsTheRfSpectrumInsideItsMaskWhenAskedTo) {
    float excess[2];
    for (const bool masked : {false, true}) {
        const auto bench = std::make_unique<Bench>();
        bench->encoder.settings.mask_on = masked;
        bench->Run([](double t) { return DenseProgramme(t, 0) + 0.5 * std::sin(70000 * t); },
                   [](double t) { return DenseProgramme(t, 1) - 0.5 * std::sin(70000 * t); });
        excess[masked] = bench->RfExcessRatio();
    }
    EXPECT_GT(excess[0], 1.15);
    EXPECT_LT(excess[1], 1);
}

TEST(Clip, UsesTheQuadratureComponentOnlyWhenAllowedAndWithinItsLimit) {
    double level_db[2];
    for (const bool allowed : {false, true}) {
        const auto bench = std::make_unique<Bench>();
        bench->settings.allow_quadrature = allowed ? 0.05f : 0;
        level_db[allowed] = bench->LevelDb(bench->RunDense(2.5));
        const float* const quadrature = bench->encoder.quadrature();
        const double peak = *std::max_element(quadrature, quadrature + 4 * ClipBench::kSize) / (46341.0 / 4);
        EXPECT_NEAR(peak, allowed ? 0.07 : 0, allowed ? 0.02 : 0);
    }
    EXPECT_GT(level_db[1], level_db[0]);
}

TEST(Clip, LeavesRoomForPilotAndRdsInTheBassAndShowsIt) {
    const auto bench = std::make_unique<Bench>();
    bench->settings.protection_threshold = 0.794f;
    bench->settings.clip_threshold = 0.891f;
    bench->encoder.settings.rds_level = 4;
    const auto before = bench->RunDense(2.5);
    EXPECT_NEAR(Db(bench->clip.stat_shown[0]), bench->LevelDb(before), 0.5);
    bench->RunDense(0.001);
    EXPECT_NEAR(bench->clip.stat_low[0], 0.716, 0.001);
    bench->clip.stat_restart[0] = true;
    bench->RunDense(0.001);
    EXPECT_NEAR(bench->clip.stat_low[0], 0.803, 0.001);
    EXPECT_NEAR(bench->clip.stat_shown[0], 1, 0.001);
}

TEST(Clip, ForgetsABlockOfBadSamples) {
    const auto bench = std::make_unique<Bench>();
    for (const double bad : {std::nan(""), 1e30}) {
        bench->RunDense(bad);
        for (const float sample : bench->Copy()) ASSERT_LT(std::abs(sample), 400000);
        for (int block = 0; block < 2; ++block) bench->RunDense(2.5);
        const auto before = bench->RunDense(2.5);
        EXPECT_GT(bench->LevelDb(before), -2.5);
        EXPECT_LT(bench->CompositePeak(), 1.03);
    }
}

}  // namespace
