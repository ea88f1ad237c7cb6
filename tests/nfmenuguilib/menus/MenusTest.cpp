#include <gmock/gmock.h>

#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/fixture/SampleTree.h"
#include "nfmenuguilib/display/NfMenuDisplay.h"
#include "nfmenuguilib/fixture/MenuBench.h"
#include "nfmenuguilib/items/parameters/NfMenuItemMultistring.h"
#include "nfmenuguilib/menus/NfMenuSoftwareUpdate.h"
#include "nfmenuguilib/menus/NfSubMenuSxChPicker.h"
#include "nfmenuguilib/menus/presets/NfMenuLoad.h"
#include "nfmenuguilib/menus/presets/NfMenuSave.h"

namespace nfgui {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// --- Presets ---------------------------------------------------------------------------------------------------------

class PresetMenus : public CMenuBench, public CNfMenuHost {
protected:
    PresetMenus() {
        screen.lineCount = 12;
        core.LoadPreset("Rock");
        root.Add<CNfMenuLoad>(*this, core);
        save = &root.Add<CNfMenuSave>(*this, core);
        Start();
    }
    ~PresetMenus() override { root.ClearPages(); }

    CNfObjectServer& GetTree() override { return engine.builder; }
    CNfMenuDisplay& GetDisplay() override { return display; }
    std::unique_ptr<CNfMenuBase> MakeItem(CNfParameter& filter) override {
        return std::make_unique<CNfMenuItemMultistring>(filter);
    }
    bool MayAccess(const CNfParameter&) override { return true; }
    bool BelongsHere(const CNfParameter&) override { return true; }
    int GetCurrentUser() override { return 0; }
    void SetCurrentUser(int) override {}

    void SaveAs(const std::string& name) {
        menu.Enter(*save);
        save->SetEditedName(name);
        Keys("DDDR");
    }

    CSampleTree engine;
    CNfCoreDescriptor& core = engine.GetProcessor();
    CNfMenuDisplay display;
    CNfMenuSave* save;
};

TEST_F(PresetMenus, LoadFromTheListAndRecallTheBackup) {
    engine["loudness"].SetValue(nullptr, 77, NF_CLIENT);
    Keys("R");
    EXPECT_THAT(screen.Read(), HasSubstr("Current Preset:|>Rock (M)||Backup Preset:|Rock|"));
    EXPECT_TRUE(screen.GetFocused().modified);

    Keys("DDDR");
    EXPECT_EQ(screen.Read(), "Preset to Load|Jazz|>Rock");
    Keys("UR");
    EXPECT_EQ(engine["loudness"].GetValue(), 30);
    EXPECT_EQ(screen.GetFocused().kind, MenuLineKind::Bar);

    Keys("LUUR");
    EXPECT_EQ(engine["loudness"].GetValue(), 77);
}

TEST_F(PresetMenus, PresetsThatHoldMoreThanASoundAskFirst) {
    core.presetName->confirmMode = kNfConfirmAlways;
    core.presetName->confirmText = "Levels are\nreplaced.";
    Keys("RDDDRUR");
    EXPECT_EQ(screen.Read(), "Load Preset|Levels are|replaced.|Are you sure?||>No|Yes");
    Keys("R");
    EXPECT_EQ(GetCurrentPresetName(core), "Rock");
    Keys("RDR");
    EXPECT_EQ(GetCurrentPresetName(core), "Jazz");
}

TEST_F(PresetMenus, SaveAsksBeforeItOverwrites) {
    engine["loudness"].SetValue(nullptr, 77, NF_CLIENT);
    SaveAs("AC/DC");
    const std::string safeName = GetCurrentPresetName(core);
    EXPECT_EQ(screen.hint, "Preset \"" + safeName + "\" saved!");
    EXPECT_EQ(screen.Read(), "Root|Load Preset|>Save Preset");

    engine["loudness"].SetValue(nullptr, 88, NF_CLIENT);
    SaveAs("ac/dc");
    EXPECT_EQ(screen.Read(), "Overwrite|ac/dc||Are you sure?||>No|Yes");
    Keys("R");
    EXPECT_TRUE(PresetNameHasModifiedMark(core.presetName->GetValueText()));
    Keys("RDR");
    EXPECT_THAT(screen.hint, HasSubstr("saved!"));
    EXPECT_EQ(core.GetPresetList().size(), 3U);
}

TEST_F(PresetMenus, SaveRefusesFactoryAndEmptyNames) {
    engine["loudness"].SetValue(nullptr, 77, NF_CLIENT);
    Keys("DRDRUR");  // "Jazz" from the list
    Keys("DRDR");
    EXPECT_EQ(screen.hint, "Cannot overwrite factory preset");
    EXPECT_THAT(screen.Read(), HasSubstr("|Jazz||Select from list||>Save"));

    SaveAs("");
    EXPECT_EQ(screen.hint, "Please enter a name for the preset");
    EXPECT_EQ(core.presetName->GetValueText(), "Rock (M)");
}

TEST_F(PresetMenus, DeleteOnlyUserPresetsAndOnlyAfterYes) {
    SaveAs("Mine");
    Keys("URDDDDR");
    Keys("RR");
    EXPECT_THAT(screen.Read(), HasSubstr(">Delete a Preset"));
    EXPECT_TRUE(FindPresetEntry(core, "Mine"));

    Keys("RRDR");
    EXPECT_EQ(screen.hint, "Preset \"Mine\" deleted!");
    EXPECT_FALSE(FindPresetEntry(core, "Mine"));

    Keys("RR");
    EXPECT_EQ(screen.hint, "Cannot delete factory preset");
}

// --- Update ----------------------------------------------------------------------------------------------------------

class UpdateMenu : public CMenuBench, public CWatchdogLink {
protected:
    UpdateMenu() {
        screen.lineCount = 12;
        root.Add<CNfMenuSoftwareUpdate>(CNfMenuSoftwareUpdateSetup{
            .watchdog = this,
            .mediaPath = "d:/",
            .productName = "Radio",
            .closeWindow = [this] { done += "close"; },
            .getFreeBytes =
                [this](const std::string&) { return hasMedia ? std::optional<uint64_t>(0) : std::nullopt; }});
        Start();
    }

    bool IsReachable() const override { return hasWatchdog; }
    void RequestUpdater() override { done += "request,"; }

    bool hasMedia = false, hasWatchdog = false;
    std::string done;
};

TEST_F(UpdateMenu, NeedsDriveWatchdogAndYes) {
    Keys("RR");
    EXPECT_TRUE(screen.GetFocused().inactive);
    EXPECT_THAT(screen.hint, StartsWith("No media found.\n\nPlease make sure the Radio updater"));

    hasMedia = true;
    Advance(2000);
    EXPECT_FALSE(screen.GetFocused().inactive);
    Keys("R");
    EXPECT_EQ(screen.hint, "Watchdog unavailable!");

    hasWatchdog = true;
    Keys("R");
    EXPECT_THAT(screen.Read(), HasSubstr("OFF THE AIR.||Are you sure?||>No|Yes"));
    Keys("R");
    EXPECT_EQ(screen.Read(), "Root|>USB Update");

    Keys("RRD");
    hasWatchdog = false;
    Keys("R");
    EXPECT_EQ(screen.Read(), "Root|>USB Update");
    EXPECT_EQ(screen.hint, "Watchdog unavailable!");
    EXPECT_EQ(done, "");

    hasWatchdog = true;
    Keys("RRDR");
    EXPECT_EQ(done, "request,close");
}

TEST_F(UpdateMenu, OnASmallScreenTheWholeWarningComesBeforeTheAnswers) {
    hasMedia = hasWatchdog = true;
    screen.lineCount = 3;
    Keys("R");
    EXPECT_EQ(screen.Read(), "USB Update||>To update the software,");
    Keys("DDR");
    EXPECT_EQ(screen.Read(), "Run Updater||>Updating the software");
    Keys("DD");
    EXPECT_EQ(screen.Read(), "Updating the software|will take your station|>OFF THE AIR.");
    Keys("D");
    EXPECT_EQ(screen.Read(), "Are you sure?||>No");
    Keys("U");
    EXPECT_EQ(screen.Read(), ">OFF THE AIR.||Are you sure?");
}

// --- Channel list ----------------------------------------------------------------------------------------------------

constexpr uint32_t kChannel0 = 0xEFC00000;

class ChannelMenu : public CMenuBench {
protected:
    ChannelMenu() {
        screen.lineCount = 4;
        engine["sxchpicker_rx"].optionText = "id=rx";
        commands.Watch(&engine["rx_take"]);
        root.Add<CNfSubMenuSxChPicker>(engine.builder, engine["sxchpicker_rx"]);
        Start();
    }
    ~ChannelMenu() override { root.ClearPages(); }

    static void DeclareReceiver(CNfBuilder& builder) {
        static constexpr NfRow kRows[] = {
            NfGroup("rx", "Receiver"),
            {.key = "rx_cur_recv_ip", .min = INT32_MIN, .max = INT32_MAX},
            {.key = "rx_channel", .control = nftext, .type = nfstring, .text = "50 - Old name"},
            {.key = "rx_take", .control = nfcommand, .type = nfnodata},
            NfLabel("sxchpicker_rx", "")};
        builder.GetSxSrcList(CNfSxSrcList::Standard);
        CNfTableDeclarer(builder, nullptr).Declare(kRows);
    }

    void Advertise(int first, int last) {
        for (int number = first; number <= last; ++number)
            sources.Update({{.channel = kChannel0 + number, .name = "S", .device = "D"}});
        desktop.RunPending();
    }

    std::string ReadNumbers() const {
        std::string lines = screen.Read();
        SearchReplace(lines, " - S @ D", "");
        return lines;
    }

    CSampleTree engine{DeclareReceiver};
    CNfSxSrcList& sources = *engine.builder.GetSxSrcList(CNfSxSrcList::Standard);
    int takes = 0;
    CGuiParameterWatch commands{[this](CNfParameter&, int kind) { takes += kind == NfKind::Command; }};
};

TEST_F(ChannelMenu, OpensOnTheCurrentChannelAndScrollsAsARing) {
    Advertise(47, 54);
    Keys("R");
    EXPECT_EQ(ReadNumbers(), "48|49|>50|51");
    Keys("UUUU");
    EXPECT_EQ(ReadNumbers(), ">54|47|48|49");
    Keys("+");
    EXPECT_EQ(ReadNumbers(), "54|47|48|>49");
    Keys("+");
    EXPECT_EQ(ReadNumbers(), "49|50|51|>52");
}

TEST_F(ChannelMenu, KeepsTheCursorWhileSourcesComeAndGo) {
    Keys("R");
    Advertise(60, 61);
    Keys("DD+");
    EXPECT_EQ(ReadNumbers(), "60|>61");
    Advertise(1, 20);
    EXPECT_EQ(ReadNumbers(), "60|>61|1|2");
    sources.Remove({kChannel0 + 61});
    desktop.RunPending();
    EXPECT_EQ(ReadNumbers(), "20|>60|1|2");
    EXPECT_EQ(takes, 0);
}

TEST_F(ChannelMenu, TakesASourceAndTicksItOnceItIsReceived) {
    Advertise(49, 51);
    Keys("RDR");
    EXPECT_EQ(takes, 1);
    EXPECT_EQ(screen.GetFocused().kind, MenuLineKind::Action);
    engine["rx_cur_recv_ip"].SetValue(nullptr, static_cast<int32_t>(kChannel0 + 51));
    desktop.RunPending();
    EXPECT_EQ(ReadNumbers(), "49|50|>*51");

    Keys("UUP");
    EXPECT_EQ(engine["rx_channel"].GetValueText(), "49 - S @ D");
    EXPECT_EQ(takes, 1);
}

}  // namespace
}  // namespace nfgui
