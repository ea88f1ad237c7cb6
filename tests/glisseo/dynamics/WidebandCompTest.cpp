#include "glisseo/dynamics/WidebandComp.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int kBlock = 480;
constexpr int32_t kLoud = 10000000;

CWidebandComp MakeComp(const WidebandCompSettings& settings, int channels = 4) {
    CWidebandComp comp;
    comp.Init(channels, kBlock);
    comp.SetSamples24(true);
    comp.SetLevelScale(256);
    comp.ApplySettings(settings);
    return comp;
}

// Where a pulse comes out; -1 without one.
int PulseAt(const std::vector<int32_t>& samples) {
    const auto peak = std::max_element(samples.begin(), samples.end());
    return *peak == 0 ? -1 : static_cast<int>(peak - samples.begin());
}

}  // namespace

TEST(WidebandComp, DelaysTheSideChainOrTheWholeAudio) {
    const struct {
        int16_t delayMs;
        int audioAt, sideChainAt;
    } cases[] = {{0, 0, 0}, {5, 0, 240}, {-5, 240, 0}};
    for (const auto& each : cases) {
        CWidebandComp comp = MakeComp({.sidechainDelay = each.delayMs, .enable = 1, .bypass = 1});
        std::vector<int32_t> pulse(kBlock);
        pulse[0] = 100000;
        Rows audio(4, pulse), sideChain(2, pulse);  // two bands of two channels, which share their side chains
        comp.Process(Pointers(audio).data(), Pointers(sideChain).data(), kBlock, 2, 4, kLoud, 0);
        for (const auto& channel : audio) EXPECT_EQ(PulseAt(channel), each.audioAt);
        for (const auto& channel : sideChain) EXPECT_EQ(PulseAt(channel), each.sideChainAt);
    }
}

TEST(WidebandComp, ReducesUpToItsLimitAndReportsIt) {
    const auto process = [](const WidebandCompSettings& settings, WidebandCompStatus* status) {
        CWidebandComp comp = MakeComp(settings, 1);
        std::vector<int32_t> audio = signals::ToInt(signals::Sine(48000, 997, 48000, 8000000)), sideChain = audio;
        int32_t* const channel = audio.data();
        int32_t* const key = sideChain.data();
        comp.Process(&channel, &key, 48000, 1, 1, kLoud, 0);
        *status = comp.GetStatus();
        return signals::Db(signals::Rms(std::span<const int32_t>(audio).last(4800)) * std::numbers::sqrt2 / 8000000);
    };
    WidebandCompStatus status;
    const WidebandCompSettings hard{.enable = 1, .maxgr = 25, .ratio = 100, .threshold = 0};
    EXPECT_NEAR(process(hard, &status), -6, 0.1);
    EXPECT_NEAR(status.reductionWord, 0.30103 * 140 * 256, 100);

    WidebandCompSettings off = hard;
    off.enable = 0;
    EXPECT_NEAR(process(off, &status), 0, 0.01);
    EXPECT_EQ(status.reductionWord, 0);
    EXPECT_EQ(status.maximumGainWord, 0xFFFF);

    WidebandCompSettings equalised = hard;  // the side chain doesn't hear 997 Hz any more
    equalised.threshold = 250;
    equalised.peqMode[0] = equalised.peqMode[1] = kEqLowPass;
    EXPECT_NEAR(process(equalised, &status), 0, 0.01);
}

TEST(WidebandComp, GateHoldsAfterLoudProgramme) {
    CWidebandComp comp = MakeComp({.enable = 1}, 1);
    std::vector<int32_t> samples(kBlock);
    int32_t* const channel = samples.data();
    const auto modeAfter = [&](int32_t level) {
        comp.Process(&channel, &channel, kBlock, 1, 1, level, 2 * kBlock);
        return comp.GetStatus().gateMode;
    };
    const int32_t between = 200000, quiet = 1000;  // the thresholds are 262144 and 82570
    std::vector<int> modes;
    for (const int32_t level : {kLoud, between, between, quiet, quiet, quiet, kLoud, quiet, quiet})
        modes.push_back(modeAfter(level));
    EXPECT_EQ(modes, (std::vector<int>{0, 0, 1, 1, 2, 2, 0, 0, 2}));
}

TEST(WidebandComp, ShowsItsSideChainAndPreviewNoise) {
    struct Listener : CWidebandComp_CallbackHandler {
        void OnWidebandComp(CWidebandComp&, const WidebandCompSignal& signal) override {
            kinds.push_back(signal.kind);
            level = signals::Rms(std::span<const int32_t>(signal.channels[0], static_cast<size_t>(signal.count)));
        }
        std::vector<int> kinds;
        double level = 0;
    } listener;
    CWidebandComp comp = MakeComp({.enable = 1}, 1);
    comp.SetListener(&listener);
    std::vector<int32_t> samples = signals::ToInt(signals::Sine(kBlock, 1000, 48000, 5000 * std::sqrt(2)));
    int32_t* const channel = samples.data();
    comp.Process(&channel, &channel, kBlock, 1, 1, kLoud, 0);
    EXPECT_NEAR(listener.level, 5000, 50);
    comp.RunPreview(kBlock);
    comp.preview = true;
    comp.RunPreview(kBlock);
    EXPECT_EQ(listener.kinds, (std::vector<int>{WidebandCompSignal::kSideChain, WidebandCompSignal::kPreview}));
    EXPECT_GT(listener.level, 100000);
}
