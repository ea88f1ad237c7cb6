#include <cmath>
#include <numbers>

#include <gmock/gmock.h>

#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/audio/PeakHoldWindows.h"
#include "nfcommonlib/audio/ToneGenerator.h"

using testing::Each;

namespace {

constexpr int kFullScale24 = 8388607;

std::vector<int32_t> Sine(double amplitude, int frames) {
    std::vector<int32_t> samples(static_cast<size_t>(frames));
    int32_t* channel = samples.data();
    CToneGenerator tone;
    tone.SetFullScale24(true);
    tone.SetAmplitude(amplitude);
    tone.SetFrequency(997, 48000);
    tone.Generate(&channel, 1, frames);
    return samples;
}

double Rms(const std::vector<int32_t>& samples) {
    double sum = 0;
    for (const double sample : samples) sum += sample * sample;
    return std::sqrt(sum / static_cast<double>(samples.size()));
}

void Process(CDitheredVolumeControl& control, std::vector<int32_t>& samples) {
    int32_t* channel = samples.data();
    control.Process(&channel, 1, static_cast<int>(samples.size()));
}

}  // namespace

TEST(ToneGenerator, StartsAt440Hz) {
    int32_t left = 0, right = 0;
    int32_t* channels[] = {&left, &right};
    CToneGenerator().Generate(channels, 2, 1);
    EXPECT_EQ(left, 1886);
    EXPECT_EQ(right, 1886);
}

TEST(PeakHoldWindows, ForgetAPeakAfterTheirPeriod) {
    CPeakHoldWindows windows;
    windows.Init(4, 1000);
    windows.Update(9, 10);
    for (int elapsed = 20; elapsed <= 750; elapsed += 10) {
        windows.Update(0, 10);
        ASSERT_EQ(windows.max, 9) << elapsed;
    }
    windows.Update(0, 10);
    EXPECT_EQ(windows.max, 0);

    for (const int elapsed : {900, 900, 900, 5000, 5000}) {
        windows.Update(9, elapsed);
        EXPECT_EQ(windows.max, 9) << elapsed;
    }
    windows.Update(0, 10);
    windows.Update(8, 10);
    windows.Update(0, 10);
    EXPECT_EQ(windows.max, 8);
}

// Full scale sine at any gain: the level is right, and the noise that comes with it stays at the bottom of the 24 bits.
TEST(DitheredVolumeControl, ScalesWithinTheNoiseOfTheDither) {
    const struct {
        float gainDb;
        int32_t gain;
        double noiseLimit;
    } cases[] = {{-6, 65691, 6}, {-20, 13106, 6}, {-40, 1310, 8}, {20, 1310751, 6}};
    for (const bool highPrecision : {false, true}) {
        for (const auto& each : cases) {
            const std::vector<int32_t> input = Sine(each.gainDb > 0 ? 0.09 : 1, 48000);
            std::vector<int32_t> output = input;
            CDitheredVolumeControl control;
            control.SetHighPrecision(highPrecision);
            control.SetGainDb(each.gainDb);
            EXPECT_EQ(control.GetCurrentGain(), each.gain);
            Process(control, output);
            EXPECT_NEAR(20 * std::log10(Rms(output) / Rms(input)), each.gainDb, 0.05);
            std::vector<int32_t> noise = output;
            const int64_t steadyGain = highPrecision || each.gain <= 4096 ? each.gain : each.gain >> 7 << 7;
            for (size_t i = 0; i < noise.size(); i++) noise[i] -= static_cast<int32_t>(steadyGain * input[i] >> 17);
            EXPECT_LT(Rms(noise), each.noiseLimit) << each.gainDb;
        }
    }
}

TEST(DitheredVolumeControl, RampsOnceAudioRuns) {
    CDitheredVolumeControl control;
    std::vector<int32_t> samples(1, kFullScale24);
    Process(control, samples);
    EXPECT_EQ(samples[0], kFullScale24);  // unity touches nothing

    control.SetGainLinear(0.5f);
    EXPECT_EQ(control.GetTargetGain(), 65536);
    EXPECT_EQ(control.GetCurrentGain(), 131072);
    Process(control, samples);
    EXPECT_EQ(control.GetCurrentGain(), 131072 - 64);
    samples.assign(48000, kFullScale24);
    Process(control, samples);
    EXPECT_EQ(control.GetCurrentGain(), 65536);
    for (size_t i = 1; i < samples.size(); i++) ASSERT_LE(std::abs(samples[i] - samples[i - 1]), 4200) << i;
    control.SetGainDb(0);
    Process(control, samples);
    EXPECT_EQ(control.GetCurrentGain(), 131072);

    control.SetGainLinearImmediate(0.00003f);
    EXPECT_EQ(control.GetCurrentGain(), 3);
    Process(control, samples);
    EXPECT_THAT(samples, Each(0));
    control.SetGainDbImmediate(1000);  // full scale still fits
    samples.assign(1, kFullScale24);
    Process(control, samples);
    EXPECT_GT(samples[0], 2000000000);
}
