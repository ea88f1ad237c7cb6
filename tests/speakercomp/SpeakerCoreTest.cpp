#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "speakercomp/core/SpeakerCompCore.h"
#include "support/AllocationCounter.h"
#include "support/SineAnalysis.h"

using namespace speakercomp;

namespace {

constexpr int kRate = 48000, kBlock = 480;
constexpr double kFullScale = 8388608;
using Signals = std::vector<std::vector<int32_t>>;

struct Bench {
    explicit Bench(int channelCount = 2, bool silenceAtZero = false)
        : channels(channelCount),
          core({.maxBlockFrames = kBlock,
                .channelCount = channelCount,
                .wideSamples = true,
                .silenceAtZeroVolume = silenceAtZero}) {
        core.SetFormat({.channelCount = channels, .sampleRate = kRate});
    }

    // In one call, so the core has to cut it into pieces.
    Signals Run(Signals signals) {
        core.ApplySettings(settings);
        core.ApplyLive(live);
        std::vector<int32_t*> rows;
        for (auto& signal : signals) rows.push_back(signal.data());
        const long allocations = AllocationCount();
        core.Process(rows.data(), rows.data(), static_cast<int>(signals[0].size()));
        EXPECT_EQ(AllocationCount(), allocations);
        return signals;
    }
    Signals Silence(int frames = kRate) const { return Signals(channels, std::vector<int32_t>(frames)); }
    Signals Tone(double hz, double db, unsigned channelMask = ~0U) const {
        Signals signals = Silence();
        for (int c = 0; c < channels; ++c) {
            for (int i = 0; channelMask >> c & 1 && i < kRate; ++i) {
                signals[c][i] = static_cast<int32_t>(kFullScale * std::pow(10, db / 20) *
                                                     std::sin(2 * std::numbers::pi * hz * i / kRate));
            }
        }
        return signals;
    }
    // Of each channel, once all has settled.
    static std::vector<double> LevelsDb(const Signals& signals, double hz) {
        std::vector<double> levels;
        for (const auto& signal : signals) {
            std::vector<double> end(signal.begin() + kRate / 2, signal.end());
            levels.push_back(ToDb(TakeOutTone(end, hz / kRate) / kFullScale));
        }
        return levels;
    }
    std::vector<double> GainsDb(double hz, unsigned channelMask = ~0U) {
        std::vector<double> gains = LevelsDb(Run(Tone(hz, -20, channelMask)), hz);
        for (double& gain : gains) gain += 20;
        return gains;
    }
    std::vector<int> ImpulseDelays() {
        Run(Silence());
        Signals signals = Silence(4 * kBlock);
        for (auto& signal : signals) signal[0] = 1 << 20;
        std::vector<int> delays;
        for (const auto& signal : Run(signals)) {
            delays.push_back(static_cast<int>(std::max_element(signal.begin(), signal.end()) - signal.begin()));
        }
        return delays;
    }

    const int channels;
    CSpeakerCompCore core;
    SpeakerCompSettings settings;
    SpeakerCompLive live;
};

double Peak(const std::vector<int32_t>& signal) {
    const auto [lowest, highest] = std::minmax_element(signal.begin(), signal.end());
    return std::max(-static_cast<double>(*lowest), static_cast<double>(*highest));
}

}  // namespace

TEST(SpeakerCore, GainsAndFiltersAreWhatTheOperatorSet) {
    using Change = void (*)(SpeakerCompSettings&, SpeakerCompLive&);
    const struct {
        const char* name;
        double hz, leftDb, rightDb;
        Change change;
    } cases[] = {
        {"untouched", 1000, 0, 0, [](auto&, auto&) {}},
        {"the open low-pass keeps the treble", 20000, -0.65, -0.65, [](auto&, auto&) {}},
        {"volume", 1000, -21.07, -21.07, [](auto&, auto& live) { live.volume = 50; }},
        {"volume limit", 1000, 0, -21.07, [](auto& s, auto&) { s.volumeLimit[1] = 50; }},
        {"level and master", 1000, -3.13, -6.02, [](auto& s, auto&) { s.level[0] = 62, s.masterGain = 75; }},
        {"high-pass of a coupled pair", 60, -6.02, -6.02, [](auto& s, auto&) { s.filters[0].highPass = 60; }},
        {"an octave below it", 30, -24.6, 0, [](auto& s, auto&) { s.filters[0].highPass = 60, s.commonEq[0] = 0; }},
        {"parametric band", 199.3, 9, 9, [](auto& s, auto&) { s.filters[0].bands[23].level = 75; }},
        {"loudness", 23.05, -11.71, -11.71, [](auto& s, auto& live) { s.loudness.enable = 1, live.volume = 50; }},
        {"no loudness at full volume", 23, 0, 0, [](auto& s, auto&) { s.loudness.enable = 1; }},
        {"volume raises the high-pass", 60, -6.02, -6.02,
         [](auto& s, auto&) {
             s.volumeHighPass = {1, {-40, -10}, {20, 60}};
         }},
        {"bypass has its own gains and keeps the high-pass", 60, -12.04, -12.04,
         [](auto& s, auto& live) {
             s.filters[0].highPass = 60, s.filters[0].bands[0] = {104, 100, 144}, s.masterGain = 0;
             s.bypassGain.fill(25);
             live.bypass = 1;
         }},
    };
    for (const auto& each : cases) {
        Bench bench;
        each.change(bench.settings, bench.live);
        const std::vector<double> gains = bench.GainsDb(each.hz);
        EXPECT_NEAR(gains[0], each.leftDb, 0.1) << each.name;
        EXPECT_NEAR(gains[1], each.rightDb, 0.1) << each.name;
    }
}

TEST(SpeakerCore, LowPassIsTheSameAtAnyRate) {
    const struct {
        int sampleRate;
        uint8_t code;
        double hz, db;
    } cases[] = {{44100, 255, 15000, -0.6}, {96000, 255, 15000, -0.6}, {192000, 255, 15000, -0.6},
                 {44100, 128, 200, -1.51},  {96000, 128, 200, -1.51},  {192000, 128, 200, -1.51}};
    for (const auto& each : cases) {
        Bench bench;
        bench.settings.filters[0].lowPass = each.code;
        bench.core.SetFormat({.channelCount = 2, .sampleRate = each.sampleRate});
        EXPECT_NEAR(bench.GainsDb(each.hz * kRate / each.sampleRate)[0], each.db, 0.2)
            << each.sampleRate << " Hz, code " << int{each.code};
    }
}

TEST(SpeakerCore, SendsTheSignalToTheRightLoudspeakers) {
    using Change = void (*)(SpeakerCompSettings&, SpeakerCompLive&);
    constexpr double kOff = -200;
    const struct {
        const char* name;
        unsigned inputs;
        std::array<double, 6> gainsDb;
        Change change;
    } cases[] = {
        {"sum of two inputs; a single one wraps",
         3,
         {6.02, 0, 0, kOff, kOff, kOff},
         [](auto& s, auto&) { s.routing[0] = 0x8003, s.routing[2] = 1 << 7; }},
        {"solo, of which one is muted",
         63,
         {kOff, kOff, 0, kOff, kOff, kOff},
         [](auto&, auto& live) { live.solo[2] = live.solo[4] = live.mute[4] = 1; }},
        {"channel test",
         1,
         {kOff, -9.12, kOff, kOff, -9.12, kOff},
         [](auto&, auto& live) { live.channelTest = kChannelTestB, live.channelTestA = 22, live.channelTestB = 34; }},
        {"bass to the subwoofer",
         16,
         {kOff, kOff, kOff, -10, 0, kOff},
         [](auto& s, auto&) { s.bassRedirection[4] = kBassToSubwoofer, s.filters[4].redirectLowPass = 255; }},
        {"bass to the front",
         4,
         {-3.1, -3.1, 0, kOff, kOff, kOff},
         [](auto& s, auto&) { s.bassRedirection[2] = kBassToFront, s.filters[2].redirectLowPass = 255; }},
    };
    for (const auto& each : cases) {
        Bench bench(6);
        each.change(bench.settings, bench.live);
        const std::vector<double> gains = bench.GainsDb(40, each.inputs);
        for (size_t c = 0; c < 6; ++c) {
            EXPECT_NEAR(gains[c] < -100 ? kOff : gains[c], each.gainsDb[c], 0.1) << each.name << ", channel " << c;
        }
    }
}

TEST(SpeakerCore, WidthLiftsOnlyTheDifference) {
    Bench bench;
    bench.settings.stereoWidth = 50;
    EXPECT_NEAR(bench.GainsDb(600)[0], 0, 0.05);
    EXPECT_NEAR(bench.GainsDb(600, 1)[1], -6.06, 0.1);  // (1 - 6 dB) / 2
}

TEST(SpeakerCore, DelaysAddToThoseOfTheLimiters) {
    Bench bench(4);
    EXPECT_EQ(bench.ImpulseDelays(), (std::vector{25, 25, 25, 25}));
    bench.settings.delaySamples = {100, 7, -50, 0};
    bench.settings.commonDelay = {1, 0};
    EXPECT_EQ(bench.ImpulseDelays(), (std::vector{175, 175, 25, 75}));
    bench.core.SetFormat({.channelCount = 4, .sampleRate = 4 * kRate});
    EXPECT_EQ(bench.ImpulseDelays(), (std::vector{625, 625, 25, 225})) << "the same time at another rate";
    bench.core.SetFormat({.channelCount = 4, .sampleRate = kRate});
    bench.settings.defeatDelay = 1;
    bench.settings.bassThreshold[3] = 99;
    EXPECT_EQ(bench.ImpulseDelays(), (std::vector{217, 217, 217, 217}));
}

TEST(SpeakerCore, LimitersHoldTheirCeilingsAndTheMetersSaySo) {
    Bench bench;
    bench.settings.masterGain = 150;
    bench.settings.protectionThreshold[0] = 75;
    bench.settings.bassThreshold[1] = 50;
    bench.settings.invert[0] = 1;
    const Signals out = bench.Run(bench.Tone(30, 0));
    EXPECT_NEAR(ToDb(Peak(out[0]) / kFullScale), -6.05, 0.1);
    EXPECT_NEAR(ToDb(Peak({out[1].begin() + kRate / 2, out[1].end()}) / kFullScale), -12, 0.7);

    speakercompMeterData meters;
    bench.core.GetMeterData(meters, 1, 0);
    EXPECT_NEAR(meters.inputLevel[0], 51668, 4);
    EXPECT_NEAR(meters.outputLevel[0], 51668 - 6.05 * 1024, 100);
    EXPECT_NEAR(meters.protectionPeakReduction[0] / 5312.0, 6, 1.5);
    EXPECT_EQ(meters.protectionPeakReduction[1], 0);
    EXPECT_EQ(meters.summary.inputLevel[0], 51668 >> 8);
}

TEST(SpeakerCore, TestSignalsReplaceTheProgrammeAndObeyTheVolume) {
    Bench bench(3);
    bench.core.SetVolumeOverride(true, 4096);
    bench.live.volume = 50;
    EXPECT_NEAR(bench.GainsDb(1000)[0], 0, 0.01);

    bench.live.testSignal[kSubwoofer] = bench.live.mute[2] = 1;
    bench.live.signalType = kTone;
    bench.live.toneHz = 1000;
    const std::vector<double> levels = Bench::LevelsDb(bench.Run(bench.Tone(1000, 0)), 1000);
    EXPECT_LT(levels[0], -120);
    EXPECT_NEAR(levels[2], -24.3 - 21.07, 0.1);
    EXPECT_TRUE(bench.core.IsTestSignalActive());
}

TEST(SpeakerCore, RestsAtZeroVolumeUntilAPing) {
    Bench bench(2, true);
    bench.Run(bench.Tone(1000, 0));
    EXPECT_FALSE(bench.core.IsAtRest());
    bench.live.volume = 0;
    bench.Run(bench.Tone(1000, 0));
    EXPECT_EQ(Peak(bench.Run(bench.Tone(1000, 0))[0]), 0);
    EXPECT_TRUE(bench.core.IsAtRest());
    speakercompMeterData meters;
    bench.core.GetMeterData(meters, 1, -1);
    EXPECT_EQ(meters.inputLevel[0], 0);

    bench.core.StartPing(-6);
    EXPECT_FALSE(bench.core.IsAtRest());
    EXPECT_NEAR(ToDb(Peak(bench.Run(bench.Silence())[1]) / kFullScale), -6, 0.1);
    EXPECT_TRUE(bench.core.IsTestSignalActive());
    bench.Run(bench.Silence());
    EXPECT_FALSE(bench.core.IsTestSignalActive());
}

TEST(SweepableTone, GlidesWithoutAClick) {
    CSweepableToneGenerator tone;
    std::vector<int32_t> samples(2 * kRate);
    const double steps[] = {0.05, 0.1}, levels[] = {4e6, 1e6};
    for (int half : {0, 1}) {
        int32_t* const buffer = &samples[half * kRate];
        tone.targetStep = steps[half];
        tone.level = levels[half];
        tone.Generate(&buffer, false, 1, kRate);
    }
    for (size_t i = 2; i < samples.size(); ++i) {
        ASSERT_LT(std::abs(samples[i] - 2 * samples[i - 1] + samples[i - 2]), 20000) << i;
    }
    std::vector<double> end(samples.end() - 2000, samples.end());
    EXPECT_NEAR(TakeOutTone(end, 0.1 / (2 * std::numbers::pi)), 1e6, 100);
}
