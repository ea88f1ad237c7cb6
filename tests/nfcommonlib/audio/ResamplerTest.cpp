#include <numbers>

#include <gtest/gtest.h>

#include "nfcommonlib/audio/resamplers/PolyphaseFilter.h"
#include "nfcommonlib/audio/resamplers/Resampler.h"
#include "support/SineAnalysis.h"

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
        {0, 1000, 0.0, 0.01, -130},  {0, 15000, -0.2, 0.1, -47},   {0, 20000, -2.5, 0.2, -10},
        {10, 1000, 0.0, 0.01, -140}, {10, 20000, 0.0, 0.01, -140}, {10, 22800, -6.0, 0.1, -6},
    };
    for (const auto& c : cases) {
        auto signal = Resample(Mono(192000, c.quality), c.toneHz, 4.0);
        const double level = ToDb(TakeOutTone(signal, c.toneHz / 192000) / kFullScale);
        const double image = ToDb(TakeOutTone(signal, (48000 - c.toneHz) / 192000) / kFullScale);
        EXPECT_NEAR(level, c.levelDb, c.toleranceDb) << c.quality << " " << c.toneHz;
        EXPECT_LT(image, c.imageBelowDb) << c.quality << " " << c.toneHz;
    }
}

TEST(Resampler, AddsNoNoise) {
    for (const double factor : {1.0, 0.9999, 1.00037, 44100 / 48000.0, 0.8, 0.5}) {
        auto signal = Resample(Mono(factor < 0.95 ? 44100 : 48000, 10), 997.0, factor);
        EXPECT_NEAR(ToDb(TakeOutTone(signal, 997.0 / 48000 / factor) / kFullScale), 0.0, 0.001);
        EXPECT_LT(ToDb(Rms(signal) / kFullScale), -140.0) << factor;
    }
}

// Each output sample must be the signal at exactly the time that the ratios add up to.
TEST(PolyphaseFilter, FollowsARatioThatChangesWithEveryCall) {
    constexpr int kHistory = 128, kBlock = 400;
    const auto tone = [](double time) { return std::sin(2.0 * std::numbers::pi * std::fmod(0.05 * time, 1.0)); };
    CPolyphaseFilter filter({63.0, 0.95, 16.0}, kHistory);
    std::vector<float> input(2 * kHistory + kBlock + 2), output(2 * kBlock);
    const float* in[] = {input.data()};
    float* out[] = {output.data()};
    double time = kHistory, exactTime = kHistory, worst = 0.0;
    int64_t start = 0;
    for (int block = 0; block < 200; ++block) {
        for (size_t i = 0; i < input.size(); ++i) input[i] = static_cast<float>(tone(static_cast<double>(start + i)));
        const double ratio = 1.0 + 0.3 * std::sin(block * 0.7);  // also across the point where the filter gets longer
        filter.SetRatio(ratio);
        const double end = kHistory + kBlock;
        const int count = filter.Process(in, out, 1, time, end, 2 * kBlock);
        for (int i = 0; i < count; ++i, exactTime += 1.0 / ratio) {
            worst = std::max(worst, std::abs(output[i] - tone(exactTime)));
        }
        EXPECT_GE(time, end);
        EXPECT_LT(time, end + 1.0 / ratio);
        start += kBlock;
        time -= kBlock;
    }
    EXPECT_LT(worst, 1e-6);
}

TEST(Resampler, PassesThroughWhenSwitchedOffAndCountsShortages) {
    CResamplerSettings settings = Mono(48000, 0);
    settings.enabled = false;
    settings.channels = 2;
    settings.fifoSamples = 1000;
    CResampler resampler;
    resampler.Configure(settings);
    std::vector<int32_t> interleaved(2400), left(1000), right(1000);
    for (int i = 0; i < 2400; ++i) interleaved[i] = i * 13 - 16000;
    const void* arrays[] = {interleaved.data()};
    int32_t* outs[] = {left.data(), right.data()};
    resampler.Feed(arrays, 1200, SampleType::Int16In32, true);
    EXPECT_EQ(resampler.GetOverruns(), 1) << "the oldest samples made room";
    resampler.Get(outs, 1000);
    for (int i = 0; i < 1000; ++i) {
        ASSERT_EQ(left[i], interleaved[2 * (i + 200)]);
        ASSERT_EQ(right[i], interleaved[2 * (i + 200) + 1]);
    }
    resampler.Get(outs, 1);
    EXPECT_EQ(left[0], 0);
    EXPECT_EQ(resampler.GetUnderruns(), 1);

    resampler.Feed(arrays, 500, SampleType::Int16In32, true);
    resampler.SetFifoSize(5000);
    EXPECT_EQ(resampler.GetBufferedSamples(), 500);
    EXPECT_GE(resampler.GetFreeSamples(), 4500);
}
