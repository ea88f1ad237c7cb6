#include <gmock/gmock.h>

#include "desktop/idle/SimulatedDesktop.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/messages/GuiSession.h"
#include "selvane/MenuLayout.h"
#include "selvane/UpdaterMenuWindow.h"
#include "support/TempFolder.h"

namespace selvane {
namespace {

using namespace nfgui;
using platform::HookedButton;

TEST(MenuLayout, FillsTheWindowWithRowsOfAFifthAtMost) {
    const MenuLayout five = ArrangeMenu({800, 600}, 0, 5, false);
    EXPECT_EQ(five.panel, (Rect{16, 16, 768, 568}));
    EXPECT_EQ(five.buttons[0].Union(five.buttons[4]), (Rect{24, 24, 720, 520}));
    EXPECT_EQ(five.buttons[0].width, 720);
    EXPECT_EQ(five.buttons[2].x - five.buttons[1].Right(), 24);
    EXPECT_EQ(five.buttons[3].y, five.buttons[4].y);

    const MenuLayout three = ArrangeMenu({800, 600}, 0, 3, false);
    EXPECT_EQ(three.buttons[0].Union(three.buttons[2]), (Rect{24, 128, 720, 312}));
    EXPECT_EQ(three.buttons[1].y, three.buttons[2].y);
}

class Selvane : public CTempFolderTest {
protected:
    using Act = std::function<void()>;

    Selvane() {
        EXPECT_TRUE(platform::WriteWholeFile("menu.ini", R"(
[Item0]
Text=Install
TextEwf=Restart\nfirst
NoReturn=1
Code=1
[Item1]
Code=99
[Item2]
Text=Firmware
Verify=Sure?
SaveState=1
Code=7
[Item5]
Text=Leave
Code=9
[Item20]
Text=Never
)"));
    }

    // The operator does one act a second, and at last switches the machine off.
    int Run(const std::string& options, std::vector<Act> acts) {
        desktop.emplace();
        const CGuiSession session(*desktop);
        CUpdaterMenuWindow window("file=menu.ini save_state=done.ini " + options);
        menu = &window;
        acts.push_back([] { PostQuit(-99); });
        for (size_t i = 0; i < acts.size(); ++i) desktop->After(1000 * (i + 1), acts[i]);
        return window.Run();
    }
    CPageLayoutItem& Button(int index) const { return *menu->FindItem("pl_button" + std::to_string(index)); }
    Act Click(int index) {
        return [=, this] {
            desktop->MoveMouse(Button(index).GetRect().Centre() + menu->FindItem("pl_menuframe")->GetRect().Origin());
            desktop->PressMouse();
            desktop->ReleaseMouse();
        };
    }
    Act Hit(int key) {
        return [=, this] {
            desktop->PressKey(key);
            desktop->ReleaseKey(key);
        };
    }
    Act Hold(HookedButton button, bool isDown = true) {
        using Kind = platform::HookedMouseEvent::Kind;
        return [=, this] { desktop->WorkHookedMouse({isDown ? Kind::Down : Kind::Up, button}); };
    }
    Act Push(HookedButton button) {
        return [=, this] { Hold(button)(), Hold(button, false)(); };
    }
    Act ExpectWindows(size_t count) {
        return [=, this] { EXPECT_EQ(desktop->GetShownWindows().size(), count); };
    }

    std::optional<platform::CSimulatedDesktop> desktop;
    CUpdaterMenuWindow* menu = nullptr;
};

TEST_F(Selvane, AConfirmedChoiceIsTheExitCodeAndGetsItsTick) {
    const auto expectTick = [this](bool isTicked) -> Act {
        return [=, this] { EXPECT_EQ(Button(1).GetPushButton()->GetToggleState(), isTicked); };
    };
    const Act expectQuestion = [this] { EXPECT_EQ(desktop->GetShownWindows().back()->title, "Please Confirm"); };
    EXPECT_EQ(Run("", {Click(1), expectQuestion, Hit(kKeyEscape), expectTick(false), Click(2)}), 9);
    EXPECT_FALSE(platform::FileExists("done.ini"));
    EXPECT_EQ(Run("", {Click(1), Hit(kKeyReturn)}), 7);
    EXPECT_EQ(Run("", {expectTick(true), [this] { desktop->GetShownWindows().front()->RequestClose(); }}), 0);
    EXPECT_EQ(ReadMenuItems("menu.ini", "").size(), 3);
    EXPECT_EQ(ReadMenuItems("missing.ini", "").at(0).text, "Exit");
}

TEST_F(Selvane, APendingRestartBarsAnEntryAndSaysWhy) {
    const Act expectText = [this] { EXPECT_EQ(Button(0).GetTextString(), "Restart\nfirst"); };
    EXPECT_EQ(Run("ewf_pending=yes", {expectText, Click(0), ExpectWindows(2)}), -99);
    EXPECT_EQ(Run("ewf_pending=2", {Click(0)}), 1);
}

TEST_F(Selvane, TheKnobWorksMenuAndQuestion) {
    const std::string panel = "brenn_fp SizeX=244 SizeY=68";
    const HookedButton up = HookedButton::Middle, down = HookedButton::Right, right = HookedButton::Extra1;
    EXPECT_EQ(Run(panel, {Push(up), Push(right)}), 9);
    EXPECT_EQ(Run(panel, {Hit(kKeyDown), Hit(kKeyRight), Hit(kKeyEscape), Hit(kKeyDown), Hit(kKeyRight)}), 9);
    EXPECT_EQ(Run(panel, {Push(down), Hold(right), ExpectWindows(2), Hold(right, false), Push(HookedButton::Left),
                          ExpectWindows(1), Push(right), Push(right)}),
              7);
    const Act repeatKey = [this] { desktop->PressKey(kKeyRight); };
    EXPECT_EQ(Run(panel, {Hit(kKeyDown), repeatKey, repeatKey, Hit(kKeyRight), ExpectWindows(2)}), -99);
    // Its left push is a click too.
    const Act clickWhereParked = [this] { desktop->PressMouse(), desktop->ReleaseMouse(); };
    EXPECT_EQ(Run(panel, {clickWhereParked}), -99);
}

TEST_F(Selvane, MessageBoxesEndWithTheirButton) {
    const std::tuple<const char*, Act, int> cases[] = {
        {"type=MB_YESNO", Hit(kKeyReturn), 6},
        {"type=MB_YESNO", Hit(kKeyEscape), 7},
        {"type=MB_YESNO brenn_fp", Push(HookedButton::Left), 7},
        {"type=MB_OKCANCEL brenn_fp", Hit(kKeyLeft), 2},
        {"type=MB_OKCANCEL brenn_fp", Push(HookedButton::Extra1), 1},
        {"brenn_fp", Push(HookedButton::Extra1), 1},
    };
    for (const auto& [options, act, result] : cases) {
        const Act expectAnswered = [] { ADD_FAILURE() << "The box is still open"; };
        EXPECT_EQ(Run(std::string("messagebox message=Well? ") + options, {act, expectAnswered}), result) << options;
    }
    EXPECT_EQ(Run("messagebox type=MB_YESNO auto=1", {ExpectWindows(1), [] {}}), 6);
}

TEST(SelvaneProgram, ChoosesNothingWithoutADisplay) {
    platform::CProcess program;
    ASSERT_TRUE(program.Start({.arguments = {SELVANE_PROGRAM, "messagebox"}, .environment = {"DISPLAY="}}));
    EXPECT_EQ(program.Wait(60000), 0);
}

}  // namespace
}  // namespace selvane
