#include "GpioBench.h"
#include "support/AllocationCounter.h"
#include "support/WaitUntil.h"

namespace {

class Contacts : public CGpioBench {
protected:
    // Contact A, as the card reads it: '1' closed, '0' open. What was done at each reading, with "," between.
    std::string Work(const std::string& levels) {
        std::string done;
        for (const char level : levels) {
            Engine().gpio.SetLocalGpiBits(level == '1' ? 0xFE : 0xFF);
            done += Engine().Step() + ",";
        }
        return done;
    }
    int Outputs() {
        Engine().Step();
        return Engine().gpio.GetLocalGpoBits();
    }
};

TEST_F(Contacts, EachFunctionActsOnceOnEachChange) {
    const struct {
        const char *settings, *atEnable, *levels, *done;
    } cases[] = {
        {"action_sel=gpi_CVX_proc_preset;state0=Day;state1=Night", "Day", "01100", ",Night,,Day,,"},
        {"action_sel=gpi_CVX_proc_preset;state1=Night;trig=1", "Night", "010", ",,Night,"},
        {"action_sel=play;state0=off;state1=on", "", "10", "play=1,play=0,"},
        {"action_sel=play;state0=toggle_state", "", "1010", ",play=1,,play=0,"},
        {"action_sel=mode;state0=mode_sel0;state1=mode_sel7", "", "10", "mode=7,mode=0,"},
        {"action_sel=wake;state0=trig", "wake!", "10", ",wake!,"},
        {"action_sel=wake;state0=trig;latch=1", "", "1010", ",,,wake!,"},
        {"action_sel=gpi_CVX_proc_preset;state0=Day;state1=Night;latch=1", "Day", "01010", ",,Night,,Day,"},
    };
    for (const auto& c : cases) {
        std::string settings = std::string("gpi_A_") + c.settings;
        SearchReplace(settings, ";", ";gpi_A_");
        Engine().Set("gpi_enable=0;gpi_A_action_sel=disable;gpi_A_latch=0;gpi_A_trig=0");
        Restart();
        Engine().Set(settings);
        EXPECT_EQ(Work("0"), ",") << "nothing acts while GPI is off";
        Engine().Set("gpi_enable=1");
        EXPECT_EQ(Engine().Step(), c.atEnable) << c.settings;
        EXPECT_EQ(Work(c.levels), c.done) << c.settings;
    }
}

TEST_F(Contacts, AfterARestartTheFirstReadingActsWhicheverItIs) {
    const struct {
        const char *settings, *levels, *done;
    } cases[] = {
        {"gpi_A_action_sel=gpi_CVX_proc_preset;gpi_A_state0=Day;gpi_A_state1=Night", "001", "Day,,Night,"},
        {"gpi_A_trig=0", "110", "Night,,Day,"},
        {"gpi_A_trig=1", "001", "Night,,Day,"},
        {"gpi_A_trig=0;gpi_A_latch=1", "0010", "Day,,,Night,"},
        {"gpi_A_latch=0;gpi_A_action_sel=play;gpi_A_state1=toggle_state", "1101", ",,,play=1,"},  // held meanwhile
    };
    Engine().Set("gpi_enable=1");
    for (const auto& c : cases) {
        Engine().Set(c.settings);
        Restart();
        Engine().Set("gpi_B_trig=1;gpi_B_trig=0");
        EXPECT_EQ(Engine().Step(), "") << "no reading yet";
        EXPECT_EQ(Work(c.levels), c.done) << c.settings;
    }
}

TEST_F(Contacts, ALatchBeginsAtAWhateverItsContactSays) {
    EXPECT_EQ(Work("1"), ",") << "a button that is HI at rest";
    Engine().Set("gpi_A_action_sel=gpi_CVX_proc_preset;gpi_A_state0=Day;gpi_A_state1=Night;gpi_A_latch=1;gpi_enable=1");
    EXPECT_EQ(Engine().Step(), "Day");
    EXPECT_EQ(Work("01"), "Night,,");
    Engine().Set("gpi_A_trig=1");
    EXPECT_EQ(Engine().Step(), "") << "nobody has pressed it";
    Engine().Set("gpi_A_latch=0");
    EXPECT_EQ(Engine().Step(), "Day");
    Engine().Set("gpi_A_latch=1");
    EXPECT_EQ(Engine().Step(), "") << "it begins anew";
}

TEST_F(Contacts, ChoicesFollowTheirNamesAndNeverSlipToANeighbour) {
    const auto readPresets = [this] {
        Engine().presets->Refresh();
        Engine().Step();
    };
    Engine().Set("gpi_A_action_sel=gpi_CVX_proc_preset;gpi_A_state1=Night;gpi_enable=1");
    WritePreset("Afternoon");
    readPresets();
    EXPECT_EQ(Work("10"), "Night,,");

    ASSERT_TRUE(platform::DeleteFile("presets/Night.amx"));
    readPresets();
    EXPECT_EQ(Work("10"), ",,");
    Restart();
    EXPECT_EQ(Work("10"), ",,");
    EXPECT_EQ(Engine().Shown("gpi_A_state1"), "HI: Night (missing)");
    WritePreset("Night");
    readPresets();
    EXPECT_EQ(Work("10"), "Night,,");

    Engine().Set("gpi_A_action_sel=play");
    EXPECT_EQ(Engine().Shown("gpi_A_state1"), "HI: Do Nothing");
}

// After a save every contact and daypart asks for each preset, one after the other, and a station may have hundreds.
TEST_F(Contacts, AskingForOnePresetDoesNotCopyThemAll) {
    std::vector<CNfPresetEntry> presets(1000);
    for (size_t i = 0; i < presets.size(); ++i) presets[i].name = "Morning show, " + std::to_string(i);
    Engine().presets->SetEntries(presets);
    nfgpio::CNfGpiAction_Preset action("preset", MakeTitle("Preset"), Engine().tree, 0, 0);
    action.Bind();
    const long before = AllocationCount();
    EXPECT_EQ(action.GetChoiceCount(), 1001);
    EXPECT_EQ(action.GetChoice(1000).GetIdentifier(), "Morning show, 999");
    EXPECT_LT(AllocationCount() - before, 500);
    action.Detach();
}

TEST_F(Contacts, RunScriptsAndGreyWhatTheyDrive) {
    WriteTask("do_nothing", "set name wrong");
    WriteTask("News", "set name news");
    Engine().Set("gpi_A_action_sel=task;gpi_A_state1=news;gpi_B_action_sel=play;gpi_enable=1");
    std::string done = Engine().Step();
    EXPECT_TRUE(Engine()["play"].IsGrayed() && Engine()["gpi_A_state1"].IsGrayed());
    EXPECT_FALSE(Engine()["mode"].IsGrayed());
    Engine().gpio.SetLocalGpiBits(0xFE);
    EXPECT_TRUE(WaitUntil([&] { return !(done += Engine().Step()).empty(); }));
    EXPECT_EQ(done, "name=news");
    Engine().Set("gpi_enable=0");
    Engine().Step();
    EXPECT_FALSE(Engine()["play"].IsGrayed());
}

TEST_F(Contacts, ShortPulseFromTheNetworkActsAndOutputsGoThere) {
    Engine().Set("gpi_SX1B_action_sel=play;gpi_SX1B_state0=off;gpi_SX1B_state1=on;gpi_enable=1");
    Engine().Set("sxgpo_1_c_src=corvex_proc_dead;dead=1");
    std::string done = Engine().Step();
    EXPECT_EQ(Engine().network.GetPortBits(0, true), 0b00100);
    Engine().network.SetBit(1, false, true, 1);
    ASSERT_TRUE(WaitUntil([&] { return !Engine().network.GetBit(1, false); }));
    EXPECT_TRUE(WaitUntil([&] { return (done += Engine().Step()).ends_with("play=0"); }));
    EXPECT_TRUE(done.starts_with("play=1")) << done;
}

TEST_F(Contacts, OfTheNetworkActWhenTheyAreToldAfterARestart) {
    const auto tell = [this](int pin, bool level) {
        Engine().network.SetBit(pin, false, level, 0);
        std::string done;
        EXPECT_TRUE(WaitUntil([&] { return !(done += Engine().Step()).empty(); }));
        return done;
    };
    Engine().Set("gpi_SX1A_action_sel=gpi_CVX_proc_preset;gpi_SX1A_state0=Day;gpi_SX1A_state1=Night;gpi_enable=1");
    Engine().Set("gpi_SX1B_action_sel=play;gpi_SX1B_state1=toggle_state");
    Engine().Set("gpi_SX1C_action_sel=wake;gpi_SX1C_state1=trig;gpi_SX1C_latch=1;gpi_SX1C_trig=1");
    Restart();
    Engine().network.SetBit(2, false, true, 0);  // a button that is closed at rest
    EXPECT_EQ(tell(0, false), "Day") << "a controller repeats what the port is at after a start";
    EXPECT_EQ(tell(1, true), "play=1") << "the first press";

    Engine().Set("sxrp_gpo1_srca=21");
    Restart();
    EXPECT_EQ(Engine().network.GetPortBits(0, false), 0b11111) << "open contacts of a device are high";
    EXPECT_EQ(tell(0, true), "Night");
    Engine().network.SetBit(1, false, true, 0);  // where it was before
    EXPECT_EQ(tell(0, false), "Day");
}

TEST_F(Contacts, OutputsFollowAlarmsOverARestart) {
    EXPECT_FALSE(Engine()["gpo_a_src"].Accepts("corvex_proc_balance"));
    Engine().Set("gpo_a_src=corvex_proc_dead;gpo_b_src=corvex_proc_dead_dead2;led_red_invert=1");
    Restart();
    EXPECT_EQ(Outputs(), 0b00);
    EXPECT_TRUE(Engine().gpio.GetLedGroups()[0].outputs[0]->IsOn());
    Engine().Set("dead2=1");
    EXPECT_EQ(Outputs(), 0b10);
    EXPECT_EQ(Engine().Shown("gpo_b_title"), "GPO B: HI");
    Engine().Set("gpo_a_invert=1;gpo_b_invert=1");
    EXPECT_EQ(Outputs(), 0b01);
}

TEST_F(Contacts, OutputsEchoAndFlash) {
    Engine().Set("gpo_a_src=echo_gpi_logic;gpo_b_src=echo_gpi_phys;gpi_A_latch=1;gpi_B_latch=1;gpi_enable=1");
    std::string seen;
    for (const int word : {0xFF, 0xFC, 0xFF, 0xFC, 0xFF}) {
        Engine().gpio.SetLocalGpiBits(word);
        seen += std::to_string(Outputs());
    }
    EXPECT_EQ(seen, "02130");

    Engine().Set("gpo_a_src=flash_half_hz;gpo_b_src=flash_quarter_hz");
    platform::StopTicksForTest(true);
    const platform::TickMs toPeriod = 8000 - platform::TickCount() % 8000;
    seen.clear();
    for (int second = 0; second < 9; ++second) {
        platform::SetTickOffsetForTest(toPeriod + 1000 * second);
        seen += std::to_string(Outputs());
    }
    EXPECT_EQ(seen, "332211003");
}

}  // namespace
