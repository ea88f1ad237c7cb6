#include <cmath>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/rds/RdsModulator.h"

namespace {

constexpr double kTwoPi = 2 * std::numbers::pi;

// Takes 1, 1, 0 in turn.
struct BitCounter {
    int taken = 0;
    bool operator()(bool& bit) {
        bit = taken++ % 3 != 2;
        return true;
    }
};

}  // namespace

TEST(RdsModulator, ClocksBitsOutOfThePilot) {
    for (double rate : {192000.0, 153600.0, 128000.0, 176400.0, 44100.5}) {
        int taken = 0;
        RdsModulator modulator([&](bool&) { return ++taken > 0; });
        modulator.SetRate(rate);
        double worst = 0;
        double phase = 0;
        for (int i = 0; i < static_cast<int>(rate * 4); ++i) {
            const RdsSample sample = modulator.NextSample(false);
            phase = std::fmod(phase + 19000 / rate, 1.0);
            worst = std::max(worst, std::fabs(sample.pilot - std::sin(kTwoPi * phase)));
            worst = std::max(worst, std::fabs(sample.subcarrierCosine - std::cos(2 * kTwoPi * phase)));
            const double apart = std::fabs(sample.phase - phase);
            worst = std::max(worst, std::min(apart, 1 - apart));
            ASSERT_EQ(sample.baseband, 0) << "switched off";
        }
        EXPECT_LT(worst, 1e-5) << rate;
        EXPECT_NEAR(taken, 4 * 1187.5, 1) << rate;
    }
}

TEST(RdsModulator, CodesBitsDifferentially) {
    RdsModulator modulator{BitCounter()};
    modulator.SetOutputEnabled(true);
    EXPECT_EQ(modulator.GetPilotPhase(), -1.0f);
    // A quarter into each bit stands the peak of its first half; a bit is 161.7 samples long.
    std::vector<int> signs;
    for (int i = 0; i < 162 * 8; ++i) {
        const RdsSample sample = modulator.NextSample(false);
        if (i % 162 == 40 && i > 162) signs.push_back(sample.baseband > 0.9f ? 1 : sample.baseband < -0.9f ? -1 : 0);
    }
    EXPECT_EQ(signs, (std::vector<int>{1, -1, -1, 1, -1, -1, 1}));
}

TEST(RdsModulator, BridgesAGapOfTheExternalSource) {
    RdsModulator modulator{BitCounter()};
    modulator.SetOutputEnabled(true);
    for (int i = 0; i < 1000; ++i) ASSERT_EQ(modulator.NextSample(true).baseband, 0) << "own data on the air";
    modulator.PushExternalSample({.pilot = 0.5f, .carrier = 0.25f, .baseband = 0.75f, .phase = 0.5f});
    int waited = 0;
    while (modulator.NextSample(true).baseband == 0) ASSERT_LT(++waited, 192);
    EXPECT_EQ(modulator.GetPilotPhase(), 0.5f);
    for (int i = 1; i < 1000; ++i) {
        const RdsSample sample = modulator.NextSample(true);
        ASSERT_EQ(sample.baseband, 0);
        ASSERT_NEAR(sample.pilot, std::sin(kTwoPi * (0.5 + i * 19000.0 / 192000)), 1e-4);
    }
}

// A jump of the pilot is a tick for stereo listeners.
TEST(RdsModulator, ThePilotKeepsItsPhaseWhenTheSourceChanges) {
    for (const double rate : {192000.0, 176400.0, 44100.5}) {
        RdsModulator modulator{BitCounter()};
        modulator.SetRate(rate);
        const double clock = 1 + 50e-6;  // of the other encoder
        double last = 0, largestJump = 0, external = 0.3;
        const auto play = [&](int samples, bool isExternal) {
            for (int i = 0; i < samples; ++i) {
                const double phase = modulator.NextSample(isExternal).phase;
                if (last != 0)
                    largestJump = std::max(largestJump, std::abs(std::remainder(phase - last - 19000 / rate, 1)));
                last = phase;
            }
        };
        play(777, false);
        for (int turn = 0; turn < 3; ++turn) {
            for (int i = 0; i < 20000; ++i) {
                external = std::fmod(external + 19000 * clock / rate, 1);
                modulator.PushExternalSample({.baseband = 1, .phase = static_cast<float>(external)});
            }
            play(30000 + 1111 * turn, true);  // the last third bridges a gap
            play(5000 + 77 * turn, false);
        }
        EXPECT_LT(360 * largestJump, 1.2) << rate;
    }
}
