#include <gtest/gtest.h>

#include "glisseo/filters/IntOnePoleCascade.h"
#include "glisseo/filters/TiltCorrection2.h"
#include "support/Signals.h"

namespace {

using namespace signals;

// Five stages that take a share of 1/40 each sample have their corner at 73 Hz; the frequency moves there by itself.
TEST(IntOnePoleCascade, LowAndHighPassFollowTheTarget) {
    const double stage = std::abs(0.025 / (1.0 - 0.975 * std::polar(1.0, -2 * std::numbers::pi * 100 / 48000)));
    for (const bool highPass : {false, true}) {
        CIntOnePoleCascade filter;
        filter.Init(512);
        filter.SetTarget((1 << 28) / 40);
        std::vector<int32_t> samples = ToInt(Sine(48000, highPass ? 10000 : 100, 48000, 1e6));
        if (highPass)
            filter.ProcessHighPass(samples.data(), samples.data(), 48000);
        else
            filter.ProcessLowPass(samples.data(), samples.data(), 48000);
        const double level = Rms(std::span<const int32_t>(samples).last(9600)) * std::sqrt(2) / 1e6;
        EXPECT_NEAR(level, highPass ? 1 : std::pow(stage, 5), 0.01);
    }
}

TEST(TiltCorrection2, SquareWavesGetFlatTops) {
    constexpr int kRate = 192000;
    CTiltCorrection2 correction;
    correction.Set(100, 0, kRate);
    std::vector<int32_t> samples(2 * kRate);
    double average = 0;
    for (size_t i = 0; i < samples.size(); ++i) {  // a square wave of 50 Hz behind a high-pass at 1 Hz
        const double x = i / (kRate / 100) % 2 == 0 ? 4e6 : -4e6;
        average += (x - average) * 2 * std::numbers::pi / kRate;
        samples[i] = static_cast<int32_t>(x - average);
    }
    correction.Process(samples.data(), samples.data(), static_cast<int>(samples.size()));
    const size_t top = samples.size() - kRate / 50;
    EXPECT_NEAR(samples[top + 10], samples[top + kRate / 100 - 10], 0.005 * 4e6);
}

}  // namespace
