#include <gtest/gtest.h>

#include "glisseo/noise/TestToneGenerator.h"
#include "support/Signals.h"

namespace {

using enum CTestToneGenerator::Mode;
constexpr int kRate = 192000;

std::vector<int32_t> Generate(int mode, double seconds) {
    CTestToneGenerator generator;
    generator.frequencyHz = 5000;
    generator.SetMode(mode);
    std::vector<int32_t> samples(static_cast<size_t>(seconds * kRate), 7);
    for (size_t at = 0; at < samples.size(); at += 960) generator.Process(&samples[at], 960);
    return samples;
}

std::span<const int32_t> Part(const std::vector<int32_t>& samples, double fromSeconds, double seconds) {
    return std::span(samples).subspan(static_cast<size_t>(fromSeconds * kRate), static_cast<size_t>(seconds * kRate));
}

double MeanFrequency(std::span<const int32_t> samples) {
    int crossings = 0;
    for (size_t i = 1; i < samples.size(); ++i) crossings += (samples[i - 1] < 0) != (samples[i] < 0);
    return crossings / 2.0 * kRate / static_cast<double>(samples.size());
}

}  // namespace

// The carrier that is left is the mean of the modulated signal.
TEST(TestTones, BesselTonesCancelACarrierAt75kHzDeviation) {
    for (const int mode : {kBesselNull1, kBesselNull2, kBesselNull3}) {
        const std::vector<int32_t> tone = Generate(mode, 0.5);
        // A sum of samples overrates the integral of a high tone by this much.
        const double halfStep = std::numbers::pi * MeanFrequency(tone) / kRate, hold = std::sin(halfStep) / halfStep;
        std::complex<double> carrier;
        double phase = 0;
        for (const int32_t sample : tone) {
            phase += 2 * std::numbers::pi * 75000 * (sample / 32000.0) / kRate * hold;
            carrier += std::polar(1.0 / static_cast<double>(tone.size()), phase);
        }
        EXPECT_LT(signals::Db(std::abs(carrier)), -60) << mode;
    }
}

TEST(TestTones, HaveTheirLinesAndInversions) {
    const struct {
        int mode;
        double hz, firstSecond, secondSecond;  // amplitudes of the sine
    } kCases[] = {{kSine400Hz, 400, 32000, 32000},
                  {kSine30Hz, 30, 32000, 32000},
                  {kSine30HzInverting, 30, 32000, -32000},
                  {kSine, 5000, 32000, 32000},
                  {kSquare, 50, 40744, 40744},
                  {kCombo, 30, 16000, 16000},
                  {kComboInverting, 30, 16000, -16000},
                  {kComboInverting, 400, 16000, 16000}};
    for (const auto& c : kCases) {
        const std::vector<int32_t> tone = Generate(c.mode, 2);
        EXPECT_NEAR(-signals::Line(Part(tone, 0, 1), c.hz, kRate).imag(), c.firstSecond, 2) << c.mode;
        EXPECT_NEAR(-signals::Line(Part(tone, 1, 1), c.hz, kRate).imag(), c.secondSecond, 2) << c.mode;
    }
    EXPECT_EQ(Generate(kSilence, 0.01), std::vector<int32_t>(1920, 0));
    EXPECT_EQ(Generate(kOff, 0.01), std::vector<int32_t>(1920, 7));
}

TEST(TestTones, SweepsPassWhereTheyShould) {
    const struct {
        int mode;
        double atSeconds, hz;
    } kCases[] = {{kQuickSweep, 1.5, 8262}, {kSweep, 2.5, 4144}, {kLogSweep, 5, 642}, {kBesselSweep, 1.25, 5100}};
    for (const auto& c : kCases) {
        EXPECT_NEAR(MeanFrequency(Part(Generate(c.mode, 5.5), c.atSeconds - 0.1, 0.2)), c.hz, 6) << c.mode;
    }
}
