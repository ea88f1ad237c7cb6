#include <gtest/gtest.h>

#include "CoreBench.h"
#include "glisseo/core/CoreSwitch.h"
#include "glisseo/mixing/SeamlessMgr.h"

namespace {

struct SwitchBench {
    explicit SwitchBench(const CoreSwitchOptions& options, const CoreSetup& first = {})
        : setup(first), cores(setup.init, {.channels = 2, .sampleRate = kRate}, options) {
        cores.ApplySettings(setup.settings, setup.mode, true);
    }

    void Apply() {
        cores.ApplySettings(setup.settings, setup.mode, false);
        cores.OnTick();
    }
    // The tone fits a block, so calls follow each other without a step.
    std::vector<int32_t> PlayBlocks(int blocks) {
        std::vector<int32_t> tone = Tone(blocks * (kBlock + 1.0) / kRate, 1.0 * kRate / kBlock, -6);
        tone.resize(blocks * kBlock);
        return PlayStereo(cores, tone);
    }
    bool IsFirstActive() const { return &cores.GetActive() == cores.GetCores().front().get(); }

    CoreSetup setup;
    CCoreSwitch cores;
};

constexpr int kSwitchBlocks = kRate / 2 / kBlock + 32768 / kBlock;

}  // namespace

TEST(CoreSwitch, ANewBandCountComesByACrossFadeWithoutAStep) {
    SwitchBench bench({.twoCores = true});
    std::vector<int32_t> heard = bench.PlayBlocks(200);
    bench.setup.settings.numBands = 7;
    bench.setup.settings.finalDrive = 0;
    bench.Apply();
    EXPECT_EQ(bench.cores.GetActive().GetSettings().numBands, 4);
    for (const int blocks : {kSwitchBlocks - 1, 1, 10}) {
        EXPECT_EQ(bench.IsFirstActive(), blocks != 10);
        std::ranges::copy(bench.PlayBlocks(blocks), std::back_inserter(heard));
    }
    EXPECT_EQ(bench.cores.GetActive().GetSettings().numBands, 7);
    EXPECT_LT(RoughnessOf(std::span(heard).subspan(150 * kBlock)), 0.002);
}

TEST(CoreSwitch, SmallChangesGoToTheRunningCoreAndNoneIsLostInASwitch) {
    SwitchBench bench({.twoCores = true});
    bench.setup.settings.finalDrive = 60;
    bench.Apply();
    bench.PlayBlocks(kSwitchBlocks);
    EXPECT_TRUE(bench.IsFirstActive());
    EXPECT_EQ(bench.cores.GetActive().GetSettings().finalDrive, 60);

    bench.cores.RequestSwitch();
    bench.Apply();
    bench.PlayBlocks(10);
    bench.setup.settings.finalDrive = 70;
    bench.Apply();
    bench.PlayBlocks(kSwitchBlocks);
    bench.cores.OnTick();
    EXPECT_FALSE(bench.IsFirstActive());
    EXPECT_EQ(bench.cores.GetActive().GetSettings().finalDrive, 70);
}

TEST(CoreSwitch, WaitsItsTurnAndGivesItBack) {
    CSeamlessClient mine, other;
    SwitchBench bench({.twoCores = true, .bypassThroughSwitch = true, .seamlessManager = &mine});
    ASSERT_TRUE(CSeamlessMgr::Grant(other));
    bench.setup.mode.bypass = 1;
    bench.Apply();
    bench.PlayBlocks(kSwitchBlocks);
    EXPECT_TRUE(bench.IsFirstActive());
    CSeamlessMgr::Release(other);
    bench.PlayBlocks(kSwitchBlocks);
    EXPECT_FALSE(bench.IsFirstActive());
    EXPECT_TRUE(CSeamlessMgr::Grant(other));
    CSeamlessMgr::Release(other);
}

TEST(CoreSwitch, TheLimiterAfterTheFadeHoldsTheCeilingAndFeedsTheMeters) {
    CoreSetup setup;
    setup.UseFinalLimiter();
    setup.settings.outmix = EveryBand(100);
    SwitchBench bench({.twoCores = true, .postFadeLimiter = true}, setup);
    EXPECT_EQ(bench.cores.GetLatency(kBlock), 233);
    bench.setup.settings.numBands = 3;
    bench.Apply();
    EXPECT_NEAR(PeakOf(PlayStereo(bench.cores, Chord(2, -1))) / kFullScale, 1, 0.01);
    glisseoMeterDataTag record{};
    bench.cores.GetMetered().ReadMeters(record, 1, 0);
    EXPECT_EQ(record.bandCount, 3);
    EXPECT_GT(record.limiterLast[0], 0);
}
