#include <cstdio>
#include <map>
#include <random>

#include <gmock/gmock.h>

#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguipages/fixture/MainWindowBench.h"
#include "nfguipages/fixture/SampleTree.h"
#include "nfmenuguilib/items/keyboard/NfMenuOSK.h"
#include "nfmenuguilib/items/keyboard/NfMenuOskWindow.h"
#include "nfmenuguilib/window/MenuWindowParts.h"
#include "nfmenuguilib/window/NfMenuGuiWindow.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

constexpr std::string_view kMaintenanceKeys = "UDRUDRDUURDDRUUD";

std::string TextOf(CNfMenuBase& item) {
    struct Reader final : CNfMenuLine {
        void SetContent(const CNfMenuLineContent& content) override { text = content.text.Get(0); }
        std::string text;
    } reader;
    CNfMenuLine* const line = item.GetLine();
    item.AttachLine(&reader);
    item.Paint();
    item.AttachLine(line);
    return reader.text;
}

// The menu window on a client's copy of the sample tree, with a second user, a display timeout and a shortcut.
class MenuWindow : public CMainWindowBench {
protected:
    MenuWindow() {
        SetIniFile(keyboardSettings);
        Mirror([](CNfBuilder& builder) {
            static constexpr NfRow kRows[] = {
                NfGroup("panel", "Panel"),
                {.key = "security_password_op", .title = "Operator Password", .control = nfedit, .type = nfstring},
                {.key = "panel_monitor_power", .title = "Timeout: %.0f", .value = 30},
                {.key = "panel_monitor_power_mute", .control = nftoggle, .clear = NfFlag::Visible},
                {.key = "desk_only", .title = "Desk", .set = NfFlag::NotOnFrontPanel},
                {.key = "status_system_error", .title = "", .set = NfFlag::NotInMenu},
                {.key = "no_menu", .title = "Hidden", .set = NfFlag::NotInMenu},
                {.key = "rx_channel", .control = nftext, .type = nfstring, .set = NfFlag::NotInMenu},
                NfLabel("sxchpicker_rx", "")};
            CNfTableDeclarer(builder, nullptr).Declare(kRows);
            for (const char* const key : {"panel_monitor_power", "rx_channel"})
                builder.FindParameterInCurrentCore(key)->userMask = 0;
            builder.FindParameterInCurrentCore("sxchpicker_rx")->optionText = "id=rx";
            builder.FindParameterInCurrentCore("panel_monitor_power")->priority = 1000;
        });
    }

    ~MenuWindow() override {
        panel.reset();
        SetIniFile("");
        std::remove(keyboardSettings.c_str());
    }

    void OpenMenu(const std::string& options = "") {
        panel.reset();
        panel = std::make_unique<CNfMenuGuiWindow>(options);
        ASSERT_NE(panel->Create(params), 0U);
        WorkIn(panel->GetPhysicalWindow());
        Advance(50);
    }

    void OpenLocked() {
        Parameter("security_password").SetValueText(nullptr, "boss");
        Parameter("security_password_op").SetValueText(nullptr, "op");
        params.frontPanel = true;
        OpenMenu();
    }

    void Keys(std::string_view keys) {
        static const std::map<char, int> kKeys = {{'L', kKeyLeft},  {'R', kKeyRight}, {'U', kKeyUp},
                                                  {'D', kKeyDown},  {'P', kKeyClear}, {'+', kKeyPageDown},
                                                  {'-', kKeyPageUp}};
        for (const char key : keys) HitKey(kKeys.at(key));
    }

    // Moves the focus to each of these lines in turn, and enters all but the last.
    void GoTo(std::initializer_list<std::string_view> lines) {
        for (const std::string_view& line : lines) {
            Keys(std::string(Tree().GetCurrentMenu()->GetChildCount(), 'U'));
            for (int step = 0; step < 50 && !Focused().starts_with(line); ++step) Keys("D");
            ASSERT_TRUE(Focused().starts_with(line)) << line << " is not in " << Lines();
            if (&line != lines.end() - 1) Keys("R");
        }
    }

    void TypePassword(const std::string& password) {
        GoTo({"Password"});
        Keys("R");
        for (int i = 0; i < 8; ++i) HitKey(kKeyBackspace);
        Type(password);
        HitKey(kKeyReturn);
    }

    CNfMenu& Tree() const { return panel->GetParts()->GetMenu().GetMenuTree(); }
    CNfMenuOskWindow& Keyboard() const {
        return *dynamic_cast<CNfMenuOSK&>(*Tree().GetCurrentMenu()).GetKeyboardWindow();
    }
    bool IsLocked() const { return panel->GetParts()->GetMenu().IsLocked(); }
    std::string Title() { return Shown(panel->GetPhysicalWindow()).title; }
    std::string Focused() const { return Tree().GetFocusedItem() ? TextOf(*Tree().GetFocusedItem()) : ""; }
    std::string Lines() const {
        std::string lines;
        const CNfMenuBase& menu = *Tree().GetCurrentMenu();
        for (int i = 0; i < menu.GetChildCount(); ++i) lines += (i > 0 ? "|" : "") + TextOf(*menu.GetChild(i));
        return lines;
    }

    const std::string keyboardSettings =
        platform::TempFolder() + "/corvex-panel-" + std::to_string(platform::CurrentProcessId()) + ".ini";
    std::unique_ptr<CNfMenuGuiWindow> panel;
};

TEST_F(MenuWindow, BuildsItsMenusFromTheEnginesPages) {
    params.fakeFrontPanel = true;
    OpenMenu();
    const std::string shared = "||Display Options|Shortcuts";
    EXPECT_EQ(Lines(), "Radio|System||Lock Front Panel");
    Keys("RR");
    EXPECT_EQ(Lines(), "Input|Station|Clipper|Notice" + shared);
    Keys("R");
    EXPECT_EQ(Title(), "Radio - Radio - Input/Output - Input");
    EXPECT_EQ(Lines(), "Enable|Input Gain: 0 dB|Channel Mode: Stereo||Delay: 500 ms|Restart|State: On air" + shared);

    Keys("L");
    GoTo({"Clipper", "Highs"});
    EXPECT_EQ(Lines(), "Highs|Lows" + shared);
    Keys("R");
    EXPECT_EQ(Lines(), "Drive: 0||Shape: 0" + shared);
    GoTo({"Shortcuts", "Timeout"});
    EXPECT_EQ(Title(), "Radio - Radio - Input/Output - Clipper - Highs - Shortcuts");

    Keys("LLLLL");
    GoTo({"System", "Service", "Current User: Administrator"});
    Keys("L");
    GoTo({"Panel", "Timeout"});
    EXPECT_EQ(Lines(), "Operator Password|Timeout: 30|Channel List" + shared);
}

TEST_F(MenuWindow, KeysStandInForTheKnob) {
    const struct {
        const char* options;
        int key, gain;
    } cases[] = {{"", kKeyPageDown, 1},
                 {"", kKeyPadDivide, -1},
                 {"", kKeyF1 + 11, 1},
                 {"", kKeyEnd, -10},
                 {"", kKeyHome, 10},
                 {"", kKeyComma, 0},
                 {"punctuation_adjust", kKeyComma, -1}};
    for (const auto& each : cases) {
        Parameter("gain").SetValue(nullptr, 0);
        OpenMenu(each.options);
        Keys("RRRD");
        HitKey(each.key);
        EXPECT_EQ(Parameter("gain").GetValue(), each.gain) << each.key;
    }
    HitKey('W', kControlBit);
    EXPECT_THAT(events, ElementsAre(Event::CloseRequested));
}

TEST_F(MenuWindow, FollowsTheAdjustmentLevel) {
    CNfParameter& level = *client.FindCoreDescriptor(0, 1)->adjustmentLevel;
    level.SetValue(nullptr, 0);
    OpenMenu();
    GoTo({"Radio", "Processor", "Basic", "Loudness"});
    level.SetValue(nullptr, 2);
    desktop.RunPending();
    EXPECT_THAT(Focused(), HasSubstr("Expert"));
    Keys("L");
    EXPECT_THAT(Lines(), HasSubstr("Save Preset|Bands|"));

    GoTo({"Load Preset", "Load a Preset"});
    level.SetValue(nullptr, 0);
    desktop.RunPending();
    EXPECT_EQ(Focused(), "Load a Preset");
    Keys("L");
    EXPECT_THAT(Lines(), HasSubstr("Save Preset|Basic|"));
}

TEST_F(MenuWindow, LockedPanelLetsNothingThrough) {
    OpenLocked();
    Keys("LLD");
    Keys("UDDDDDD");
    Keys(kMaintenanceKeys);
    HitKey(kKeyEscape);  // a keyboard that those keys may have opened
    EXPECT_TRUE(IsLocked());
    HitKey('W', kControlBit);
    Shown(panel->GetPhysicalWindow()).RequestClose();
    Advance(50);
    EXPECT_THAT(events, IsEmpty());

    Keys("LL");
    TypePassword("Boss");
    Keys("LDRL");
    EXPECT_TRUE(IsLocked());
    TypePassword("boss");
    Keys("DR");
    EXPECT_FALSE(IsLocked());

    GoTo({"Lock"});
    Keys("RL");  // the password is not kept
    EXPECT_TRUE(IsLocked());
    panel->PostClose();  // as the watchdog has it
    Advance(50);
    EXPECT_THAT(events, ElementsAre(Event::CloseRequested));
}

// Unlike a real panel's, this window hears the desktop's close request, and so does its keyboard.
TEST_F(MenuWindow, PanelWithoutHardwareClosesOnlyUnlocked) {
    Parameter("security_password").SetValueText(nullptr, "boss");
    params.fakeFrontPanel = true;
    OpenMenu();
    Shown(panel->GetPhysicalWindow()).RequestClose();
    Keys("R");
    HitKey('W', kControlBit);
    Shown(Keyboard().GetPhysicalWindow()).RequestClose();
    Advance(50);
    ASSERT_THAT(events, IsEmpty());
    EXPECT_EQ(Title(), "Radio - Unit Locked");

    TypePassword("boss");
    Keys("L");
    Shown(panel->GetPhysicalWindow()).RequestClose();
    Advance(50);
    EXPECT_THAT(events, ElementsAre(Event::CloseRequested));
}

// A push to the left is also a click wherever the pointer stands.
TEST_F(MenuWindow, PanelsKeyboardTakesNoClicks) {
    OpenLocked();
    Keys("R");
    CNfMenuOskWindow& keyboard = Keyboard();
    WorkIn(keyboard.GetPhysicalWindow());
    Tap(keyboard.GetAreas().keyboard.Centre());
    EXPECT_EQ(keyboard.GetEditBox().GetText(), "");
    Keys("R");
    EXPECT_EQ(keyboard.GetEditBox().GetText().size(), 1U);
}

TEST_F(MenuWindow, KeyboardCoversItsMenuWhereverThatGoes) {
    OpenLocked();
    Keys("R");
    CNfMenuOskWindow& keyboard = Keyboard();
    for (const Rect& menu : {Rect{60, 40, 700, 500}, Rect{10, 20, 330, 240}}) {
        panel->GetPhysicalWindow().SetRect(menu);
        Advance(50);
        const Rect shown = keyboard.GetPhysicalWindow().GetWindowRect();
        EXPECT_EQ(Point(shown.Right(), shown.Bottom()), Point(menu.Right() - 1, menu.Bottom() - 1));
        EXPECT_GT(shown.height, menu.height * 3 / 4);
        EXPECT_EQ(keyboard.GetKeyboard().GetList().GetRect(), keyboard.GetAreas().keyboard);
    }
}

TEST_F(MenuWindow, BackdropLiesBehindAPanel) {
    params.frontPanel = true;
    OpenMenu("PosX=10 PosY=20 SizeX=244 SizeY=68");
    const Rect place = {10, 20, 244, 68};
    const auto isBlack = [&] {
        const CBitmapDC shot = TakeScreenshot(place);
        return std::ranges::all_of(shot.GetBits(), [](Pixel pixel) { return (pixel & 0xFFFFFF) == 0; });
    };
    EXPECT_FALSE(isBlack());
    panel->GetPhysicalWindow().SetRect(place.Moved({300, 0}));
    EXPECT_TRUE(isBlack());
    panel->Destroy();
    EXPECT_THAT(desktop.GetShownWindows(), IsEmpty());
}

TEST_F(MenuWindow, SystemErrorTakesTheTitleWhileItLasts) {
    OpenMenu();
    Keys("R");
    CNfParameter& error = Parameter("status_system_error");
    error.SetTitle(nullptr, MakeTitle("Disk full"));
    error.SetValue(nullptr, 1);
    Keys("R");
    EXPECT_EQ(Title(), "Radio - Disk full");
    error.SetValue(nullptr, 0);
    Advance(50);
    EXPECT_EQ(Title(), "Radio - Radio - Input/Output");
}

TEST_F(MenuWindow, AnotherUsersPasswordGivesHisMenus) {
    OpenLocked();
    TypePassword("op");
    Keys("L");
    ASSERT_FALSE(IsLocked());
    GoTo({"System", "Service", "Current User: Operator"});
    GoTo({"Shortcuts", "Fullscreen"});
    EXPECT_THAT(Lines(), Not(HasSubstr("Timeout")));
    Keys("LL");
    GoTo({"Panel", "Operator Password"});
    EXPECT_THAT(Lines(), StartsWith("Operator Password||"));  // neither the timeout nor the list of channels
}

TEST_F(MenuWindow, DarkScreenLocksAndSwallowsTheWakingKeys) {
    params.frontPanel = true;
    OpenMenu();
    Keys("RRRD");
    const int titleHeight = panel->GetManager().GetTitleBarHeight();
    const Rect belowTitle = panel->GetPhysicalWindow().GetWindowRect().Shrunk({.top = 2 * titleHeight});
    const CBitmapDC withDisplays = TakeScreenshot(belowTitle);
    Advance(31000);
    EXPECT_TRUE(Tree().GetIndicatorState());
    EXPECT_FALSE(std::ranges::equal(TakeScreenshot(belowTitle).GetBits(), withDisplays.GetBits()));
    Keys("+");
    Advance(2000);
    Keys("+");
    EXPECT_FALSE(Tree().GetIndicatorState());
    EXPECT_EQ(Parameter("gain").GetValue(), 0);
    EXPECT_TRUE(std::ranges::equal(TakeScreenshot(belowTitle).GetBits(), withDisplays.GetBits()));
    Advance(1000);
    Keys("+");
    EXPECT_EQ(Parameter("gain").GetValue(), 1);

    Parameter("security_password").SetValueText(nullptr, "boss");
    Advance(31000);
    EXPECT_TRUE(IsLocked());
}

TEST_F(MenuWindow, GestureOpensTheMaintenanceMenu) {
    OpenMenu();
    Keys(kMaintenanceKeys);
    GoTo({"Exit to Windows"});
    Keys("R");
    EXPECT_THAT(events, ElementsAre(Event::CloseRequested));
}

TEST_F(MenuWindow, RemembersItsOptions) {
    OpenMenu();
    GoTo({"Radio", "Processor", "Display Options", "Memory"});
    Keys("++");
    GoTo({"Menu Options", "Menu Items"});
    Keys("--");
    EXPECT_EQ(panel->GetParts()->GetMenu().GetDisplay().GetLineCount(), 8);
    Keys("DR");  // no direct wheel

    OpenMenu();
    EXPECT_EQ(panel->GetParts()->GetMenu().GetDisplay().GetLineCount(), 8);
    EXPECT_FALSE(Tree().IsDirectWheel());
    GoTo({"Radio", "Processor", "Display Options", "Memory Selector: Memory Slot 3"});
}

TEST_F(MenuWindow, FullScreenGivesTheWindowToTheDisplaysAndBack) {
    OpenMenu();
    GoTo({"Radio", "Processor", "Display Options", "Fullscreen"});
    const int titleHeight = panel->GetManager().GetTitleBarHeight();
    const Rect below = panel->GetPhysicalWindow().GetWindowRect().Shrunk({.top = 2 * titleHeight});
    const CBitmapDC before = TakeScreenshot(below);
    Keys("R");
    EXPECT_EQ(panel->GetManager().GetTitleBarHeight(), 0);
    EXPECT_FALSE(std::ranges::equal(TakeScreenshot(below).GetBits(), before.GetBits()));
    Keys("L");
    EXPECT_EQ(panel->GetManager().GetTitleBarHeight(), titleHeight);
    EXPECT_TRUE(std::ranges::equal(TakeScreenshot(below).GetBits(), before.GetBits()));
}

TEST_F(MenuWindow, TurningAtTheRootBringsAHint) {
    OpenMenu("spin_message=1");
    Keys("++++");
    Advance(3000);
    Keys("++++");
    EXPECT_EQ(desktop.GetShownWindows().size(), 1U);
    Keys("+");
    EXPECT_EQ(desktop.GetShownWindows().size(), 2U);
}

TEST_F(MenuWindow, ZoomTestShowsItMagnified) {
    OpenMenu("SizeX=200 SizeY=100 zoomtest=3");
    const auto windows = desktop.GetShownWindows();
    const auto zoom = std::ranges::find(windows, "ZoomTest", &platform::CSimulatedWindow::title);
    ASSERT_NE(zoom, windows.end());
    ASSERT_EQ((*zoom)->GetRect(), (Rect{300, 300, 600, 300}));
    const CBitmapDC small = TakeScreenshot(Rect{0, 0, 200, 100}), large = TakeScreenshot((*zoom)->GetRect());
    for (int i = 5; i < 95; ++i) ASSERT_EQ(large.GetPixel(3 * i + 2, 3 * i), small.GetPixel(i, i)) << i;
}

// Also for the address sanitizer: the level changes under whatever is open.
TEST_F(MenuWindow, LeftLeadsHomeAfterRandomKeys) {
    params.frontPanel = true;
    OpenMenu("SizeX=244 SizeY=68");
    CNfParameter& level = *client.FindCoreDescriptor(0, 1)->adjustmentLevel;
    std::minstd_rand random;
    for (int round = 0; round < 40; ++round) {
        for (int i = 0; i < 60; ++i) {
            Keys(std::string(1, "LLRRRUDDDP+-"[random() % 12]));
            if (random() % 30 == 0) level.SetValue(nullptr, static_cast<int>(random() % 3));
            Parameter("security_password").SetValueText(nullptr, "");
        }
        HitKey(kKeyEscape);
        Keys(std::string(GetMenuPath(Tree().GetCurrentMenu()).size() - 1, 'L'));
        ASSERT_EQ(Title(), "Radio");
    }
}

}  // namespace
}  // namespace nfgui
