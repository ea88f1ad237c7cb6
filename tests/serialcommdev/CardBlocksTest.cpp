// The two kinds of card, with their threads, against the simulator.

#include <thread>

#include <gmock/gmock.h>

#include "SimulatedCard.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "platform/system/Registry.h"
#include "serialcommdev/blocks/QM468Nf.h"
#include "serialcommdev/blocks/VentrixQM424Nf.h"
#include "support/TempFolder.h"

namespace serialcommdev {
namespace {

using testing::ElementsAre;

template <class Block>
class CCardTest : public CTempFolderTest {
protected:
    CCardTest() {
        platform::SetRegistryFolders(folder_ + "/lasting", folder_ + "/volatile");
        EXPECT_TRUE(platform::SetSerialDevice("COM1", port));
        tree.SetContext({.instance = 0, .core = 0});
        tree.usesVisualisation = false;
    }
    ~CCardTest() override {
        timer_ = {};
        block.Stop();
    }
    void StartTimer() {
        tree.Finalize();
        timer_ = std::jthread([this](const std::stop_token& stop) {
            for (; !stop.stop_requested(); platform::SleepMs(20)) block.Maintain(platform::TickCount());
        });
    }
    CNfParameter& Get(const char* key) { return *tree.FindParameterByName(key); }
    bool AwaitText(const char* key, const std::string& text) {
        return WaitUntil([&] { return Get(key).GetDisplayText().GetLongestText() == text; });
    }

    const std::string port = folder_ + "/port";
    Block block;
    CNfBuilder tree;

private:
    std::jthread timer_;
};

using ProcessorCard = CCardTest<CVentrixQM424Nf>;

TEST_F(ProcessorCard, GetsEachChangeOnceAndEverythingAfterItWasAway) {
    CSimulatedCard card(port);
    block.GetSettings() = {.isEnabled = true, .encoders = 2};
    ASSERT_TRUE(block.Build(tree, {.hasExternalMetadata = true}));
    StartTimer();
    ASSERT_TRUE(card.AwaitLine("write 8006") && card.AwaitLine("decoder 6,1"));
    const auto registers = card.GetLines("write"), settings = card.GetLines("decoder");
    EXPECT_TRUE(AwaitText("qm424_status2", "QM424 ver: 1.3, FPGA ver: 0x24, QM432: Active"));
    EXPECT_EQ(block.GetManager().GetFirmwareVersion(), 13);

    card.Forget();
    card.Order("unplug");
    ASSERT_TRUE(WaitUntil([&] { return block.GetManager().GetStatus().cardLine == "QM424: Reinit [2]"; }));
    card.Order("reset\nplug");
    ASSERT_TRUE(card.AwaitLine("write 8006") && card.AwaitLine("decoder 6,1"));
    EXPECT_EQ(card.GetLines("write"), registers);
    EXPECT_EQ(card.GetLines("decoder"), settings);

    card.Forget();
    card.Order("fault double 100000");
    Get("qm424_params.output_source_sdi_3_4").SetText("Mute");
    Get("qm432.dialnorm_2").SetRaw(27);
    ASSERT_TRUE(card.AwaitLine("write") && card.AwaitLine("decoder"));
    card.Order("register 8114 00df0b01");
    EXPECT_TRUE(AwaitText("ext_md_acmod", "3/2"));
    EXPECT_THAT(card.GetLines("write"), ElementsAre("write 8003 03021f00"));
    EXPECT_THAT(card.GetLines("decoder"), ElementsAre("decoder 9,8 type 5 = 27"));

    card.Forget();
    Get("qm424_params.sdi_embed").SetRaw(1);
    EXPECT_EQ(Get("qm424_params.clock_source").GetValue(), kSdiClockSource);
    ASSERT_TRUE(card.AwaitLine("command r 3f"));
    block.Stop();
    ASSERT_TRUE(card.AwaitLine("command l"));
    EXPECT_THAT(card.GetLines("command"), ElementsAre("command r 3f", "command b 0c", "command w", "command l 1"));
}

TEST_F(ProcessorCard, MayDoWithoutAnFpgaWhereNoRegistersAreSet) {
    CSimulatedCard card(port, {"--no-fpga"});
    block.GetSettings() = {.isEnabled = true, .reversesBacklight = true};
    ASSERT_TRUE(block.Build(tree, {.hasRegisters = false}));
    StartTimer();
    ASSERT_TRUE(WaitUntil([&] { return block.GetManager().GetFirmwareVersion() != 0; }));
    EXPECT_EQ(block.GetManager().GetStatus().fpgaLine, "FPGA: ABSENT");
    EXPECT_FALSE(block.GetManager().CheckFpgaRoundTrip(200));

    block.GetManager().SetLcdOn(false);
    ASSERT_TRUE(card.AwaitLine("command l", 2));
    block.StopForUpdate();
    ASSERT_TRUE(card.AwaitLine("command l", 3));
    EXPECT_THAT(card.GetLines("command l"), ElementsAre("command l 1", "command l 0", "command l 1"));
}

TEST_F(ProcessorCard, VariantHasItsOwnPages) {
    CSimulatedCard card(port);
    block.GetSettings() = {.isEnabled = true, .encoders = 1, .hasPulse = false};
    ASSERT_TRUE(
        block.Build(tree, {.isVariant = true, .isAsi = true, .hasExternalMetadata = true, .usesSubPages = true}));
    StartTimer();
    Get("qm424_params.src_bypass_aux_56").SetRaw(1);
    Get("qm424_params.dvb_asi_pgm_pid[3]").SetRaw(1);
    EXPECT_TRUE(card.AwaitLine("write 8009 0000bf40") && card.AwaitLine("write 8012 00002000"));

    EXPECT_EQ(tree.FindParameterByName("qm424_params.motherboard_bypass"), nullptr);
    EXPECT_EQ(tree.FindParameterByName("qm432.acmod_2"), nullptr);
    EXPECT_EQ(Get("qm424_params.metadata_vanc_did").GetDisplayText().GetLongestText(), "45");
    EXPECT_EQ(Get("qm432.encoder_mode_1").GetMultistringItemCount(), 2);
    EXPECT_TRUE(Get("qm432.ddplus_rate_1").IsGrayed());
    EXPECT_TRUE(Get("qm432.dd_rate_1").GetMultistringItem(8)->grayed);
    EXPECT_FALSE(Get("qm432.dd_rate_1").GetMultistringItem(9)->grayed);
}

using ManagementCard = CCardTest<CQM468Nf>;

TEST_F(ManagementCard, FollowsItsInputsAndKeepsItsOutputsOverAFault) {
    const CQM468Nf::Setup setup{.monitorsPower = true, .pollsAesInputs = true, .portOverride = "COM1"};
    block.BuildStatus(tree, setup);
    ASSERT_TRUE(block.Init(setup, {.clockMode = 2}));
    StartTimer();
    block.SetBypass(false);
    block.GetManager().SetOutputByte(3);
    EXPECT_EQ(block.GetManager().GetInputByte(), std::nullopt) << "contacts are active low: 0 would close them all";

    CSimulatedCard card(port, {"--card", "QM468"});
    card.Order("inputs 7e\npower 0\nregister 8111 24");
    EXPECT_TRUE(AwaitText("qm468_power", "FAIL") && AwaitText("qm468_fpga_version", "0x24"));
    EXPECT_TRUE(WaitUntil([&] { return block.GetManager().GetInputByte() == 0x7E && block.IsAesPresent(1); }));
    EXPECT_TRUE(WaitUntil([&] { return block.GetManager().GetAesInputState() == 3; }));
    card.Order("power 1");
    EXPECT_TRUE(WaitUntil([&] { return block.IsInputOk() && !block.HasPowerFailed(); }));

    card.Forget();
    card.Order("fault drop 2");
    EXPECT_TRUE(card.AwaitLine("command b 00", 3) && card.AwaitLine("command g 03"));
    EXPECT_TRUE(card.AwaitLine("write 8001 00000002"));

    card.Forget();
    EXPECT_TRUE(block.ResetCard());
    EXPECT_TRUE(card.AwaitLine("write 8001 00000002"));
    EXPECT_THAT(card.GetLines("command"), testing::IsSupersetOf({"command x", "command r 7e"}));
}

TEST(UartBridge, IsResetFiveTimesAtMost) {
    std::vector<int> tries;
    for (int n = 1; n < 200; ++n) {
        if (CQM468Nf::IsBridgeResetDue(n)) tries.push_back(n);
    }
    EXPECT_THAT(tries, ElementsAre(4, 14, 24, 34, 44));
}

}  // namespace
}  // namespace serialcommdev
