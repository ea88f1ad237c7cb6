// Dayparts, alarms and SNMP in the real engine.

#include <set>

#include "RunningEngine.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfaudioout/SoundFixtures.h"
#include "snmp/items/MibwrightItemList.h"
#include "snmp/items/XMLFile.h"

namespace {

class Automation : public CRunningEngineTest {
protected:
    CNfParameter& Find(const char* name) { return *tree.FindParameterBySecondKey(name); }
    bool Becomes(const char* name, const std::string& text) {
        return Await([&] { return Find(name).GetValueText() == text; });
    }

    CNfTcpClient tree;
};

TEST_F(Automation, DeadStudioRaisesTheTallyAndDaypartsLeaveTheMusicOnTheAir) {
    ASSERT_TRUE(platform::MakeFolders("d:/music_library/Jazz") && platform::MakeFolders("io_presets"));
    WriteFlac("d:/music_library/Jazz/song.flac", std::vector<int32_t>(44100, 8000), 1, 16, 44100);
    ASSERT_TRUE(platform::WriteWholeFile("simulated_audio.ini", "[Simulated Audio]\n"));
    ASSERT_TRUE(platform::WriteWholeFile("io_presets/Plain.amx", "[Corvex_io_preset]\n"));
    ASSERT_TRUE(platform::WriteWholeFile(name_ + " - Processing.ini",
                                         "[CVX: io]\ninput_auto_internal=1\ninput_silence_time=1\nlocal_input_mode=2\n"
                                         "[CVX: Sched]\nevt_A_enable=1\nevent_A_action_sel=gpi_CVX_io_preset\n"
                                         "event_A_state=Plain\n"
                                         "evt_B_enable=1\nevent_B_action_sel=pb_enabled\nevent_B_state=on\n"
                                         "evt_C_enable=1\nevent_C_action_sel=pb_enabled\nevent_C_state=off\n"
                                         "[CVX: GPI]\ngpo_a_src=corvex_i/o_silence\n"));
    platform::CProcess& engine = Run();
    ASSERT_TRUE(Connect(tree, engine, "Remote control"));
    ASSERT_TRUE(Becomes("status_input", "Internal Playback") && Becomes("gpo_a_title", "HI"));

    const auto leadsTo = [&](const char* event, int inputStatus) {
        Find(event).TriggerCommand(nullptr);
        return Await([&] { return Find("input_status").GetValue() == inputStatus; });
    };
    const auto letSecondsPass = [&] {
        std::set<std::string> times;
        EXPECT_TRUE(Await([&] { return times.insert(Find("system_time").GetValueText()), times.size() > 3; }));
    };
    EXPECT_TRUE(leadsTo("evt_B_trig", 0)) << "scheduled music is the programme";
    letSecondsPass();
    EXPECT_EQ(Find("status_local_processor").GetValueText(), "In Use");
    EXPECT_TRUE(leadsTo("evt_C_trig", 3)) << "when it is over, the studio is still dead";
    Find("evt_C_trig").TriggerCommand(nullptr);
    Find("evt_A_trig").TriggerCommand(nullptr);
    EXPECT_TRUE(Becomes("input_auto_internal", "0"));
    letSecondsPass();
    EXPECT_TRUE(Becomes("alarm_tally", "1"));
    EXPECT_EQ(Find("status_input").GetValueText(), "Internal Playback");
    Stop(engine);
}

TEST_F(Automation, SnmpItemListAgreesWithTheEngine) {
    platform::CProcess& engine = Run();
    ASSERT_TRUE(Connect(tree, engine, "Remote control"));
    snmp::CXMLFile file;
    ASSERT_TRUE(file.Load(SNMP_ITEM_FILE));
    snmp::CMibwright_ItemList items;
    items.Read(file.GetRoot());

    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        const CNfParameter& parameter = *tree.GetParameter(i);
        if (parameter.controlType != nfalarm && parameter.key != "presetname") continue;
        EXPECT_TRUE(items.FindByHumanPath(parameter.GetLookupName()))
            << parameter.GetLookupName() << " needs its line in data/snmp/items.txt";
    }
    for (const auto& item : items.GetItems()) {
        const CNfParameter* const parameter = tree.FindParameterByLookupName(item->humanPath.c_str());
        const bool needsHardware =
            item->humanPath.ends_with("temperature") || item->humanPath.ends_with("power_supply");
        EXPECT_TRUE(parameter || item->isInternal || needsHardware) << item->humanPath;
        if (!parameter) continue;
        EXPECT_EQ(item->isText, parameter->HoldsText()) << item->humanPath;
        if (item->isText || item->traps.empty()) continue;
        EXPECT_EQ(std::ssize(item->traps), parameter->maxValue + 1) << item->humanPath;
    }
    Stop(engine);
}

}  // namespace
