#include <gmock/gmock.h>

#include "corvex/RunningEngine.h"
#include "corvex/StatusRows.h"
#include "corvex/appliance/CorvexHwMonitor.h"
#include "corvex/appliance/FrontLeds.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "platform/serial/SerialPort.h"
#include "serialcommdev/SimulatedCard.h"

namespace {

using testing::ElementsAre;

class Appliance : public CRunningEngineTest {
protected:
    Appliance() { platform::SetRegistryFolders(folder_ + "/corvex/registry", folder_ + "/volatile"); }

    void Configure(const std::string& lines) {
        const std::string file = name_ + " - CfgOpt.ini";
        ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/" + file, ReadFile(file) + lines));
    }
};

TEST_F(Appliance, CardsFollowTheEngineFromItsStartToItsEnd) {
    CSimulatedCard management(folder_ + "/management", {"--card", "QM468"}), processor(folder_ + "/processor");
    ASSERT_TRUE(platform::SetSerialDevice("COM1", management.GetPort()) &&
                platform::SetSerialDevice("COM3", processor.GetPort()));
    ASSERT_TRUE(
        platform::WriteRegistryValue({platform::RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu"}, "HasQM424", 1U));
    Configure(
        "qm468_enable=1\nqm468_clock_mode=3\nqm424_enable=1\nqm424_port=3\nqm432_encoders=2\nqm424_simm_enable=1\n");
    ASSERT_TRUE(
        platform::WriteWholeFile(name_ + " - Processing.ini", "[CVX: GPI]\ngpi_enable=1\ngpo_a_src=echo_gpi_phys\n"));
    platform::CProcess& engine = Run();
    CNfTcpClient tree;
    ASSERT_TRUE(Connect(tree, engine, "Remote control"));
    ASSERT_TRUE(management.AwaitLine("command b 00", 3) && processor.AwaitLine("write 8006"));
    EXPECT_THAT(management.GetLines("write"), testing::Contains("write 8001 00000003"));
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        const CNfParameter& item = *tree.GetParameter(i);
        EXPECT_TRUE(!item.key.starts_with("qm4") || tree.GetOnlineHelpMgr().Find(item.helpId)) << item.key;
    }

    processor.Forget();
    tree.FindParameterByName("qm424_params.input_source_3_4")->SetRaw(5, NF_CLIENT);
    ASSERT_TRUE(processor.AwaitLine("write"));
    tree.FindParameterByName("panel_monitor_power_mute")->SetRaw(1, NF_CLIENT);
    EXPECT_TRUE(processor.AwaitLine("command l 1"));
    management.Order("power 0");
    EXPECT_TRUE(Await([&] { return tree.FindParameterByName("alarm_power_supply")->GetValue() == 1; }));
    EXPECT_THAT(processor.GetLines("write"), ElementsAre("write 8001 00005048"));

    management.Forget();
    management.Order("inputs fe");
    EXPECT_TRUE(management.AwaitLine("command g")) << "output A echoes input A";

    management.Forget();
    processor.Forget();
    Stop(engine);
    EXPECT_THAT(management.GetLines("command"), testing::IsSupersetOf({"command b 1", "command w"}));
    EXPECT_THAT(processor.GetLines("command"), ElementsAre("command b 0c", "command w", "command l 1"));
    EXPECT_EQ(Count(GetLog("Daughterboard"), "Thread Shutdown Completed"), 2);
    EXPECT_EQ(Count(GetLog("Daughterboard"), "EROR"), 0) << GetLog("Daughterboard");
}

TEST_F(Appliance, RelayCarriesTheProgrammeWhileTheSoundCardIsAway) {
    CSimulatedCard management(folder_ + "/management", {"--card", "QM468"});
    ASSERT_TRUE(platform::SetSerialDevice("COM1", management.GetPort()));
    ASSERT_TRUE(platform::WriteWholeFile("simulated_audio.ini", "[Simulated Audio]\nin0=missing.wav\n"));
    Configure("qm468_enable=1\n");
    platform::CProcess& engine = Run();
    ASSERT_TRUE(management.AwaitLine("command x")) << "audio and card are restarted after 15 s";
    EXPECT_THAT(management.GetLines("command b"),
                testing::AllOf(testing::Not(testing::IsEmpty()), testing::Each("command b 01")));

    ASSERT_TRUE(platform::WriteWholeFile("simulated_audio.ini", "[Simulated Audio]\n"));
    EXPECT_TRUE(management.AwaitLine("command b 00", 3));
    Stop(engine);
}

TEST_F(Appliance, TrimsOutlastARestartAndReachTheAudio) {
    ASSERT_TRUE(
        platform::WriteWholeFile("simulated_audio.ini", "[Simulated Audio]\nin0=sine 1000 -20\nin1=sine 1000 -20\n"));
    {
        platform::CProcess& engine = Run();
        CNfTcpClient tree;
        ASSERT_TRUE(Connect(tree, engine, "Remote control"));
        for (const char* const key : {"cal_in_1_l", "cal_in_1_r"})
            tree.FindParameterByName(key)->SetRaw(250, NF_CLIENT);
        EXPECT_TRUE(Await([&] { return Count(ReadFile("calibration.cfg"), "=2.5") == 2; }));
        Stop(engine);
    }
    EXPECT_EQ(Count(ReadFile(name_ + " - Processing.ini"), "cal_in_1"), 0);

    platform::CProcess& engine = Run();
    CNfTcpClient tree;
    ASSERT_TRUE(Connect(tree, engine, "Remote control"));
    const CNfParameter& loudness = *tree.FindParameterByName("status_input_loudness");
    EXPECT_TRUE(Await([&] { return std::abs(loudness.GetFloatValue() + 17.5) < 0.25; })) << loudness.GetValueText();
    Stop(engine);
}

TEST_F(Appliance, LampsTellTheEnginesState) {
    CNfBuilder tree;
    tree.SetContext({.instance = 0, .core = 0});
    CNfParameter* const tally = tree.AddParameter(NfMakeParameter(AlarmRow("alarm_tally", "")));
    CNfParameter* const noComposite = tree.AddParameter(NfMakeParameter(AlarmRow("alarm_mpx_output", "")));
    tree.Finalize();
    CFrontLeds leds;
    leds.Start(tree);
    // For each lamp: dark, green, red, or yellow for both.
    const auto look = [] {
        const auto isLit = [](int channel) {
            int32_t level = 0;
            CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\CrystalFontz-Volatile",
                                          "led" + std::to_string(channel), level);
            return level == 63;
        };
        std::string lamps;
        for (int lamp = 0; lamp < 4; ++lamp) lamps += "-gry"[isLit(2 * lamp) + 2 * isLit(2 * lamp + 1)];
        return lamps;
    };
    const auto after = [&](platform::TickMs now, const CFrontLeds::Figures& figures) {
        leds.UpdateLeds(figures, now);
        return look();
    };
    EXPECT_EQ(after(0, {}), "rg--");
    EXPECT_EQ(after(500, {1, 1, true, true}), "gggg");
    tally->SetRaw(1);
    EXPECT_EQ(after(1000, {2, 2, false, false}), "yyg-");
    EXPECT_EQ(after(1500, {2, 2, false, false}), "g-g-");
    noComposite->SetRaw(1);
    EXPECT_EQ(after(3000, {2, 2, true, false}), "rgr-");
    leds.ClearLeds();
    EXPECT_EQ(look(), "----");
}

TEST_F(Appliance, EachSensorIsTooHotAboveItsOwnLimit) {
    const std::string chip = folder_ + "/hwmon/hwmon0/";
    const auto write = [&](const char* name, const char* text) {
        ASSERT_TRUE(platform::WriteWholeFile(chip + name, text));
    };
    ASSERT_TRUE(platform::MakeFolders(chip));
    for (const auto& [name, text] : {std::pair{"name", "board\n"},
                                     {"temp1_label", "Core 100%\n"},
                                     {"temp1_input", "0\n"},
                                     {"temp1_crit", "100000\n"},
                                     {"temp3_input", "0\n"},
                                     {"temp3_crit", "0\n"},
                                     {"fan2_input", "1200\n"}}) {
        write(name, text);
    }
    CNfBuilder tree;
    tree.SetContext({.instance = 0, .core = 0});
    CCorvexHwMonitor monitor;
    monitor.Declare(tree, platform::ListSensors(folder_ + "/hwmon"));
    tree.Finalize();
    for (const auto& [first, second, isTooHot] : {std::tuple{"99000", "85000", 0},
                                                  {"101000", "20000", 1},
                                                  {"96000", "20000", 1},
                                                  {"20000", "86000", 1},
                                                  {"99000", "80000", 0}}) {
        write("temp1_input", first);
        write("temp3_input", second);
        monitor.Update();
        EXPECT_EQ(tree.FindParameterByName("alarm_temperature")->GetValue(), isTooHot) << first << " " << second;
    }
    std::vector<std::string> shown;
    for (const char* const key : {"status_temp1", "status_temp2", "status_fan1"}) {
        CStringAbbr title;
        tree.FindParameterByName(key)->GetTitleWithValue(title);
        shown.push_back(title.GetLongestText());
    }
    EXPECT_THAT(shown, ElementsAre("Core 100%: 99 \260C", "board 3: 80 \260C", "board 2: 1200 rpm"));
}

}  // namespace
