#include "glisseo/dynamics/Agc.h"
#include "glisseo/dynamics/NewAgc.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int kNewAgcRate = 48000;

// Settings for 24-bit samples, with rates of change as in the middle of their range.
CNewAgc MakeNewAgc(float ratio = -1) {
    CNewAgc agc;
    agc.rateFactor = 44100.0f / kNewAgcRate;
    agc.fallSpeed = agc.AttackToCoefFine(50);
    agc.riseSpeed = agc.ReleaseToCoefFine(50);
    agc.targetLevel = 2000 * 256 * 4;
    agc.SetRatio(ratio);
    agc.Reset();
    return agc;
}

// The level it leaves at, in dB.
double Process(CNewAgc& agc, double inputDb, double seconds) {
    std::vector<int32_t> samples = signals::ToInt(
        signals::Sine(static_cast<int>(kNewAgcRate * seconds), 997, kNewAgcRate, 8388608 * std::pow(10, inputDb / 20)));
    int32_t* const channel = samples.data();
    const std::vector<int32_t> sideChain = samples;
    const int32_t* const key = sideChain.data();
    agc.Process(&channel, &channel, &key, 1, static_cast<int>(samples.size()));
    return signals::Db(signals::Rms(std::span<const int32_t>(samples).last(samples.size() / 10)) * std::numbers::sqrt2 /
                       8388608);
}

}  // namespace

TEST(NewAgc, BringsStepsBackToTheTarget) {
    CNewAgc infinite = MakeNewAgc();
    const double target = Process(infinite, -20, 30);
    for (const double inputDb : {-10, -20, -30}) EXPECT_NEAR(Process(infinite, inputDb, 30), target, 0.5) << inputDb;

    CNewAgc half = MakeNewAgc(2);
    const double middle = Process(half, -20, 30);
    EXPECT_NEAR(Process(half, -10, 30) - middle, 5, 0.7);
    EXPECT_NEAR(Process(half, -30, 30) - middle, -5, 0.7);
}

// The unit of its levels changes between these two targets.
TEST(NewAgc, FollowsAStepOfTheTargetByNoMoreThanThat) {
    constexpr int32_t kTargets[] = {512000, 533746};  // 0.36 dB apart
    CNewAgc agc = MakeNewAgc();
    agc.targetLevel = kTargets[0];
    const double level = Process(agc, -20, 30);
    for (int i = 0; i < 40; ++i) {
        agc.targetLevel = kTargets[(i / 10 + 1) % 2];
        ASSERT_NEAR(Process(agc, -20, 0.11), level + 0.18, 0.5) << i;  // ends within a window
    }
}

TEST(NewAgc, MetersShowTheLatestWindow) {
    CNewAgc agc = MakeNewAgc();
    Process(agc, -10, 5);
    const int loud = agc.GetLevelMeter(), gain = agc.GetTargetGainMeter(), reduction = agc.GetReductionMeter();
    Process(agc, -30, 30);
    EXPECT_NEAR(agc.GetLevelMeter(), loud - 80, 2);
    EXPECT_NEAR(agc.GetTargetGainMeter(), std::min(gain + 80, 255), 2);
    EXPECT_NEAR(agc.GetReductionMeter(), reduction - 140, 3);
}

TEST(NewAgc, RemembersLoudProgrammeInPauses) {
    CNewAgc agc = MakeNewAgc();
    agc.riseSpeed = agc.ReleaseToCoefFine(10);
    Process(agc, -10, 30);
    const auto rise = [&agc](double seconds) {
        const int32_t before = agc.gain;
        Process(agc, -100, seconds);
        return signals::Db(static_cast<double>(agc.gain) / before);
    };
    const double inPause = rise(0.5);
    rise(0.6);
    const double later = rise(0.5);
    EXPECT_LT(inPause, 0.8);
    EXPECT_GT(later, 1.9 * inPause);
    agc.gateMode = CAgc::kGateFrozen;
    EXPECT_EQ(rise(1), 0);
}

TEST(NewAgc, SurvivesOverdriveInManyChannels) {
    CNewAgc agc = MakeNewAgc();
    Rows loud(8, std::vector<int32_t>(10 * kNewAgcRate, 0x7FFFFF00));
    agc.Process(Pointers(loud).data(), Pointers(loud).data(), Pointers(loud).data(), 8, 10 * kNewAgcRate);
    EXPECT_GT(agc.gain, 0);
    EXPECT_GT(agc.GetInverseGain(), 0);
    const int32_t lowest = agc.gain;
    Process(agc, -20, 30);
    EXPECT_GT(agc.gain, 10 * lowest);
}

TEST(NewAgc, SoundsTheSameInAnyBlocks) {
    Rows input{signals::ToInt(signals::Noise(kNewAgcRate, 500000)),
               signals::ToInt(signals::Noise(kNewAgcRate, 8000000, 2))};
    ExpectSameInAnyBlocks(input, 2, [] {
        return [agc = MakeNewAgc(3)](int32_t** in, int32_t** out, int count) mutable {
            agc.Process(in, out, in, 2, count);
        };
    });
}
