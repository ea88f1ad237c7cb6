#include "glisseo/dynamics/Agc.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int kRate = 48000;
constexpr double kFullScale = 8388608;
constexpr double kThresholdDb = -20;

CAgc MakeAgc(int ratioPercent) {
    const CCommonCoreFunctions core;
    CAgc agc;
    agc.attack = core.AttackToCoef(50);
    agc.release = core.ReleaseToCoef(50);
    agc.threshold = TruncateToInt32(kFullScale * std::pow(10, kThresholdDb / 20));
    agc.maximumGain = 5 * kUnityGain;  // 13.9 dB
    agc.SetRatio(core.PercentToRatio(static_cast<uint8_t>(ratioPercent)));
    agc.belowUnityRatio = false;
    return agc;
}

Rows Sine(double decibels, int samples, double frequency = 997) {
    return {signals::ToInt(signals::Sine(samples, frequency, kRate, kFullScale * std::pow(10, decibels / 20)))};
}

void Process(CAgc& agc, Rows& rows) {
    Rows sideChain = rows;
    agc.Process(Pointers(rows).data(), Pointers(rows).data(), Pointers(sideChain).data(), static_cast<int>(rows.size()),
                static_cast<int>(rows[0].size()));
}

double LevelDb(std::span<const int32_t> samples) {
    return signals::Db(signals::Rms(samples) * std::numbers::sqrt2 / kFullScale);
}

}  // namespace

TEST(Agc, SettlesOnItsCurve) {
    const struct {
        int ratioPercent;
        double inputDb, outputDb, tolerance;
    } cases[] = {
        {100, -30, -19.8, 0.2}, {100, -20, -19.8, 0.2}, {100, -12, -19.8, 0.2}, {100, -5, -19.8, 0.2},
        {50, -30, -24.9, 0.2},  {50, -10, -14.8, 0.2},  {0, -30, -30, 0.01},    {0, -5, -5, 0.01},
    };
    for (const auto& each : cases) {
        CAgc agc = MakeAgc(each.ratioPercent);
        Rows rows = Sine(each.inputDb, 10 * kRate);
        Process(agc, rows);
        EXPECT_NEAR(LevelDb(std::span(rows[0]).last(kRate)), each.outputDb, each.tolerance)
            << each.ratioPercent << " %, " << each.inputDb << " dB";
    }
}

TEST(Agc, SoundsTheSameInAnyBlocks) {
    Rows input = Sine(-8, 3 * kRate / 2, 97);
    std::vector<int32_t>& samples = input[0];
    for (size_t i = samples.size() / 3; i < samples.size(); ++i) samples[i] /= 40;  // the gain recovers from here on
    input.push_back(signals::ToInt(signals::Noise(static_cast<int>(samples.size()), 100000)));
    for (const bool fast : {false, true})
        ExpectSameInAnyBlocks(input, 2, [fast] {
            CAgc agc = MakeAgc(67);
            agc.fastMode = fast;
            return [agc](int32_t** in, int32_t** out, int count) mutable {
                Rows sideChain{{in[0], in[0] + count}, {in[1], in[1] + count}};
                agc.Process(in, out, Pointers(sideChain).data(), 2, count);
            };
        });
}

TEST(Agc, RecoversOnlyWhileTheGateIsOpen) {
    const auto gainAfterSilence = [](int gateMode) {
        CAgc agc = MakeAgc(100);
        agc.ResetGain();
        agc.gateMode = gateMode;
        Rows silence{std::vector<int32_t>(kRate / 2)};
        Process(agc, silence);
        return agc.gainState - kUnityGain;
    };
    const int32_t open = gainAfterSilence(CAgc::kGateOpen), slow = gainAfterSilence(CAgc::kGateSlow);
    EXPECT_GT(open, 20000);
    EXPECT_NEAR(static_cast<double>(slow) / open, 1.0 / 3, 0.05);
    EXPECT_EQ(gainAfterSilence(CAgc::kGateFrozen), kRate / 2 / 1025 + 1);
}

// An over beyond 32 bits once the gain is applied is still an over.
TEST(Agc, SeesOversThatDontFit) {
    CAgc agc = MakeAgc(100);
    agc.gainState = agc.maximumGain = 128 * kUnityGain;
    Rows rows{std::vector<int32_t>(2000, 0x02000000)};  // times 128 it is 2^32, of which 32 bits are 0
    Process(agc, rows);
    EXPECT_LT(agc.gainState, 64 * kUnityGain);
}
