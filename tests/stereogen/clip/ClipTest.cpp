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

double Tone(double t, double hz) {
    return std::sin(2 * std::numbers::pi * hz * t);
}

double Highs(double t, int channel) {
    double sum = 0;
    for (int i = 0; i < 12; ++i) sum += std::sin((30000 + 5100 * i) * t + i * i + 0.8 * channel * (i % 3));
    return sum / 4;
}

double Bright(double t, int channel) {
    return DenseProgramme(t, channel) + 0.2 * Highs(t, channel);
}

double GrowingBass(double t) {
    return std::exp2(5 * t) * (0.8 * Tone(t, 57) + 0.3 * Tone(t + 0.0022, 114));
}

double Bursts(double t) {
    return std::pow(std::max(0.0, Tone(t, 23)), 4);
}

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
    EXPECT_NEAR(Db(bench->clip.TakeLevels().reduction[0]), bench->LevelDb(before), 0.5);
    for (const double gain : {2.5, 0.001}) bench->RunDense(gain);
    EXPECT_NEAR(bench->clip.TakeLevels().bassLow[0], 0.716, 0.001);
    bench->RunDense(0.001);
    const StGenClipLevels levels = bench->clip.TakeLevels();
    EXPECT_NEAR(levels.bassLow[0], 0.803, 0.001);
    EXPECT_NEAR(levels.reduction[0], 1, 0.001);
}

// The level of what the clipper changes, against that of the block, for three blocks of each programme. A wrong
// constant or sign moves some of these by 0.001 dB or more, rounding by less than 0.0001. With all eight iterations
// rounding would outgrow the faults.
TEST(Clip, ChangesProgrammeAsItDid) {
    constexpr struct {
        const char* name;
        double (*signal)(double t, int channel);
        double change_db[3];
    } cases[] = {
        {"highs", [](double t, int c) { return 1.2 * Highs(t, c); }, {-6.5062, -9.0019, -8.9901}},
        {"highs on bass", [](double t, int c) { return Tone(t, 57) + 1.2 * Highs(t, c); }, {-5.8449, -6.5075, -6.4861}},
        {"growing bass",
         [](double t, int c) { return GrowingBass(t) + 0.2 * Tone(t, 500) + 0.15 * Highs(t, c); },
         {-13.0149, -8.2874, -6.1263}},
        {"one channel",
         [](double t, int c) { return c == 0 ? 2.5 * DenseProgramme(t, c) : 0; },
         {-5.3633, -19.1771, -18.6386}},
        {"by the pilot",
         [](double t, int c) { return 0.5 * DenseProgramme(t, c) + 0.8 * Tone(t, 16200); },
         {-26.6384, -37.2746, -38.6445}},
        {"bright", [](double t, int c) { return 2.5 * Bright(t, c); }, {-9.4334, -13.1221, -14.0135}},
        {"bursts", [](double t, int c) { return 3 * Bursts(t) * Bright(t, c); }, {-9.1109, -10.2622, -12.9954}},
        {"far over", [](double t, int c) { return 8 * DenseProgramme(t, c); }, {-2.5584, -3.3914, -3.5429}},
    };
    for (const auto& [name, signal, change_db] : cases) {
        const auto bench = std::make_unique<Bench>();
        bench->settings.iterations = 2;
        for (const double expected : change_db) {
            const auto before =
                bench->Run([=](double t) { return signal(t, 0); }, [=](double t) { return signal(t, 1); });
            EXPECT_NEAR(bench->LevelDb(before, true), expected, 0.0003) << name;
        }
    }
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
