#include <gtest/gtest.h>

#include "../monitor/MonitorBench.h"
#include "nfaudioout/calibration/GlInstProcFMCalMPX.h"
#include "support/AllocationCounter.h"
#include "support/Signals.h"
#include "support/WaitUntil.h"

namespace {

constexpr int kRate = 192000, kBlock = 3840;

class MpxCalibration : public testing::Test, protected CMonitorTree {
protected:
    ~MpxCalibration() override {
        tree.StopMaintenanceThread();
        platform::SetTickOffsetForTest(0);
    }

    void Start() {
        block.Init({.builder = &tree, .sampleRate = kRate, .samples24 = false});
        tree.Finalize();
    }
    std::vector<int32_t> Process(std::vector<int32_t> samples) {
        for (size_t at = 0; at < samples.size(); at += kBlock) block.ProcessBlock(&samples[at], &samples[at], kBlock);
        return samples;
    }
    // Of the last fifth of a second, against an input of 8000.
    double GainDb(double hz) {
        const auto out = Process(signals::ToInt(signals::Sine(kRate, hz, kRate, 8000)));
        return signals::Db(std::abs(signals::Line(std::span(out).last(kRate / 5), hz, kRate)) / 8000);
    }

    CGlInstProcFMCalMPX block;
};

}  // namespace

TEST_F(MpxCalibration, BandsActAtTheFrequencyThatIsShown) {
    Store("peqfreq2", "502");  // 998 Hz
    Store("peqgain2", "6");
    Start();
    EXPECT_NEAR(GainDb(1000), -3, 0.02);
    Set("mpx_output_level", "0");
    Set("mpx_peq_enable", "1");
    for (const char* const linear : {"0", "1"}) {
        Set("peqphase2", linear);
        EXPECT_NEAR(GainDb(1000), 6, 0.1);
        EXPECT_NEAR(GainDb(250), 0, 1);
        EXPECT_NEAR(GainDb(53000), 0, 0.02);
    }
    EXPECT_FALSE(Find("peqwidth2")->IsGrayed());
    Set("peqtype2", "High Shelf");
    EXPECT_TRUE(Find("peqwidth2")->IsGrayed());
    EXPECT_NEAR(GainDb(53000), 6, 0.1);

    // Switched on again, it has forgotten that tone.
    const std::vector<int32_t> silence(kBlock);
    Set("mpx_peq_enable", "0");
    EXPECT_EQ(Process(silence), silence);
    Set("mpx_peq_enable", "1");
    EXPECT_EQ(Process(silence), silence);
}

TEST_F(MpxCalibration, TonesReplaceTheProgrammeWithoutAllocating) {
    Start();
    EXPECT_TRUE(Find("fm_out_sine_freq_adj")->IsGrayed());
    Set("mpx_test_mode", "Sine");
    EXPECT_FALSE(Find("fm_out_sine_freq_adj")->IsGrayed());
    Find("fm_out_sine_freq_adj")->SetValue(nullptr, 4000);
    Set("mpx_peq_enable", "1");
    const double hz = Find("fm_out_sine_freq_adj")->GetDisplayValue();
    EXPECT_NEAR(GainDb(hz), signals::Db(32000.0 / 8000) - 3, 0.02);
    EXPECT_LT(GainDb(1000), -50);

    // Other threads allocate now and then; this one would for each block.
    Set("mpx_out_tilt_amount", "100");
    std::vector<int32_t> samples(kBlock);
    const long before = AllocationCount();
    for (int i = 0; i < 100; ++i) block.ProcessBlock(samples.data(), samples.data(), kBlock);
    EXPECT_LT(AllocationCount() - before, 50);
}

TEST_F(MpxCalibration, TiltLiftsTheTopsOfASquareWaveIntoAnOverloadThatIsShownForAWhile) {
    Store("mpx_output_level", "0");
    Store("mpx_test_mode", "3");
    Start();
    EXPECT_EQ(Find("mpx_test_mode")->GetValue(), 0);
    Set("mpx_test_mode", "Square");
    EXPECT_EQ(std::ranges::max(Process(std::vector<int32_t>(kBlock))), 32000);
    Set("mpx_out_tilt_amount", "200");
    EXPECT_EQ(std::ranges::max(Process(std::vector<int32_t>(kBlock))), 32767);

    const CNfParameter& title = *Find("mpx_out_title");
    EXPECT_TRUE(WaitUntil([&] { return title.GetColour() == 0xFF8080; }));
    EXPECT_EQ(title.GetTitle().first.Get(0), "MPX Out - OVERLOAD");
    platform::SetTickOffsetForTest(3000);
    EXPECT_TRUE(WaitUntil([&] { return title.GetColour() == kNfNoColour; }));
    EXPECT_EQ(title.GetTitle().first.Get(0), "MPX Out");
}

TEST_F(MpxCalibration, ASecondBlockSharesItsPeersToneAndMayLeaveItsInputAlone) {
    CGlInstProcFMCalMPX input;
    CGlInstProcFMCalMPXSetup setup{.builder = &tree, .sampleRate = kRate};
    setup.inPlace = false;
    block.Init(setup);
    setup.inPlace = true;
    setup.keySuffix = "_in";
    setup.isInput = true;
    setup.bandCount = 1;
    setup.peer = &block;
    input.Init(setup);
    tree.Finalize();
    EXPECT_EQ(Find("mpx_input_level_in")->GetFloatValue(), 3);
    Set("mpx_peq_enable_in", "1");
    EXPECT_FALSE(Find("peqgain0_in")->IsGrayed());
    EXPECT_TRUE(Find("peqgain0")->IsGrayed());

    Set("mpx_test_mode__in_link", "Square");
    std::vector<int32_t> in(16, 5), out(16);
    block.ProcessBlock(in.data(), out.data(), 16);
    EXPECT_EQ(in, std::vector<int32_t>(16, 5));
    EXPECT_NEAR(out[8], 32000 * 256 * 0.70795, 200);
    tree.Stop();
}
