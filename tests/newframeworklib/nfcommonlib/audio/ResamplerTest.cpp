#include "nfcommonlib/audio/resamplers/Resampler.h"

#include <gtest/gtest.h>

#include <numbers>

#include "newframeworklib/nfcommonlib/audio/SineAnalysis.h"

namespace {

constexpr double kFullScale = 8388607.0;  // a 24-bit scale passes as well, and shows more than 16 bits would

// The second half of a second of tone that went through the resampler.
std::vector<double> Resample(const CResamplerSettings& settings, double toneHz, double factor) {
    CResampler resampler;
    resampler.Configure(settings);
    resampler.SetFactor(factor);
    std::vector<double> result;
    std::vector<int32_t> block(480), out(480);
    const int32_t* in[] = {block.data()};
    int32_t* outs[] = {out.data()};
    for (int first = 0; first < 48000; first += 480) {
        for (int i = 0; i < 480; ++i) {
            const double angle = 2.0 * std::numbers::pi * std::fmod(toneHz / 48000.0 * (first + i), 1.0);
            block[i] = static_cast<int32_t>(std::lround(std::sin(angle) * kFullScale));
        }
        resampler.Put(in, 480);
        while (resampler.GetBufferedSamples() >= 480) {
            resampler.Get(outs, 480);
            if (first > 24000) result.insert(result.end(), out.begin(), out.end());
        }
    }
    EXPECT_EQ(resampler.GetOverruns(), 0);
    return result;
}

CResamplerSettings Mono(int outputRate, int quality) {
    CResamplerSettings settings;
    settings.channels = 1;
    settings.inputRate = 48000;
    settings.outputRate = outputRate;
    settings.quality = quality;
    return settings;
}

}  // namespace

TEST(Resampler, PassBandAndImages) {
    const struct {
        int quality;
        double toneHz, levelDb, toleranceDb, imageBelowDb;
    } cases[] = {
        {0, 1000, 0.0, 0.01, -130}, {0, 15000, -0.2, 0.1, -47},  {0, 20000, -2.5, 0.2, -10},
        {10, 1000, 0.0, 0.01, -140}, {10, 20000, 0.0, 0.01, -140}, {10, 22800, -6.0, 0.1, -6},
    };
    for (const auto& c : cases) {
        auto signal = Resample(Mono(192000, c.quality), c.toneHz, 4.0);
        const double level = ToDb(TakeOutTone(signal, c.toneHz / 192000) / kFullScale);
        const double image = ToDb(TakeOutTone(signal, (48000 - c.toneHz) / 192000) / kFullScale);
        std::printf("q%d %f: %f image %f rest %f\n", c.quality, c.toneHz, level, image, ToDb(Rms(signal)/kFullScale));
        EXPECT_NEAR(level, c.levelDb, c.toleranceDb) << c.quality << " " << c.toneHz;
        EXPECT_LT(image, c.imageBelowDb) << c.quality << " " << c.toneHz;
    }
}

TEST(Resampler, AddsNoNoise) {
    for (const double factor : {1.0, 0.9999, 1.00037, 44100 / 48000.0, 0.8, 0.5}) {
        auto signal = Resample(Mono(factor < 0.95 ? 44100 : 48000, 10), 997.0, factor);
        EXPECT_NEAR(ToDb(TakeOutTone(signal, 997.0 / 48000 / factor) / kFullScale), 0.0, 0.001);
        std::printf("%f noise %f\n", factor, ToDb(Rms(signal)/kFullScale));
        EXPECT_LT(ToDb(Rms(signal) / kFullScale), -140.0) << factor;
    }
}
