#include "nfguilib/physical/WindowBench.h"
#include "nfguilib/physical/input/PointerAPI.h"
#include "platform/system/Registry.h"
#include "support/TempFolder.h"

using namespace nfgui;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const std::vector<WindowCode> kButtonCodes = {GM_LBUTTONDOWN, GM_LBUTTONUP, GM_LBUTTONDBLCLK, GM_RBUTTONDOWN,
                                              GM_RBUTTONUP};
const std::vector<WindowCode> kTrackingCodes = {GM_MOUSEENTER, GM_MOUSEHOVER, GM_MOUSELEAVE};

class PointerInput : public CWindowBench {
protected:
    // As a drop list's does, it closes when it is deactivated and captures when it is pressed.
    void OpenMenu(bool eatsClosingClick) {
        menuOwner.onMessage = [this](const WindowMessage& message) {
            if (message.code == GM_ACTIVATE && message.value == 0) menu.Destroy();
            if (message.IsMouseButton()) menu.SetMouseCapture(message.code == GM_LBUTTONDOWN);
            return true;
        };
        menu.SetMessageCallback(&menuOwner);
        menu.Create({.parentWindow = &window,
                     .menuWindow = true,
                     .menuEatsClosingClick = eatsClosingClick,
                     .rect = Rect::At(OnScreen({200, 100}), {100, 100})});
    }

    CRecordingOwner menuOwner;
    CPhysicalWindow menu;
};

TEST_F(PointerInput, ADoubleClickIsNeitherABounceNorLateNorFar) {
    Open();
    const std::tuple<bool, uint32_t, int, WindowCode> cases[] = {
        {true, 50, 0, GM_LBUTTONDOWN},    {true, 51, 0, GM_LBUTTONDBLCLK}, {true, 500, 29, GM_LBUTTONDBLCLK},
        {true, 501, 0, GM_LBUTTONDOWN},   {true, 100, 30, GM_LBUTTONDOWN}, {false, 100, 7, GM_LBUTTONDBLCLK},
        {false, 100, 20, GM_LBUTTONDOWN},
    };
    for (const auto& [byFinger, pauseMs, distance, expected] : cases) {
        const auto click = [&](Point at) { byFinger ? Tap(at) : Click(at); };
        Advance(1000);
        click({100, 100});
        Advance(pauseMs);
        click({100, 100 + distance});
        EXPECT_THAT(owner.TakeCodes(kButtonCodes), ElementsAre(GM_LBUTTONDOWN, GM_LBUTTONUP, expected, GM_LBUTTONUP))
            << pauseMs << " ms, " << distance;
    }
}

TEST_F(PointerInput, OneFingerCountsAndTheCursorFollowsIt) {
    Open();
    std::vector<std::pair<Point, PointerType>> seen;
    owner.onMessage = [&](const WindowMessage& message) {
        if (message.code == GM_MOUSEMOVE || message.IsMouseButton()) {
            seen.emplace_back(message.GetPosition(), message.GetDevice());
        }
        return true;
    };
    desktop.PressFinger(OnScreen({10, 10}));
    desktop.PressFinger(OnScreen({90, 90}), 1);
    desktop.MoveFinger(OnScreen({-5, 20}));
    EXPECT_EQ(window.GetCursorClientPos(), (Point{-5, 20}));
    EXPECT_EQ(GetMouseButtons(), kLeftButton);
    desktop.LiftFinger();
    desktop.MoveFinger(OnScreen({95, 95}), 1);
    desktop.LiftFinger(1);
    EXPECT_THAT(seen,
                ElementsAre(std::pair(Point{10, 10}, PointerType::Touch), std::pair(Point{-5, 20}, PointerType::Touch),
                            std::pair(Point{-5, 20}, PointerType::Unknown)));
    EXPECT_EQ(GetMouseButtons(), 0u);
}

TEST_F(PointerInput, AWindowThatClosesUnderAFingerTakesItAlong) {
    Open();
    menu.Create({.rect = Rect::At(OnScreen({0, 0}), {100, 100})});
    desktop.PressFinger(OnScreen({50, 50}));
    EXPECT_EQ(GetMouseButtons(), kLeftButton);
    menu.Destroy();
    desktop.LiftFinger();
    EXPECT_EQ(GetMouseButtons(), 0u);
    Tap({50, 50});
    EXPECT_THAT(owner.TakeCodes(kButtonCodes), ElementsAre(GM_LBUTTONDOWN, GM_LBUTTONUP));

    desktop.PressFinger(OnScreen({50, 50}), 1);  // and is never heard of again
    owner.messages.clear();
    Tap({50, 50});
    EXPECT_THAT(owner.TakeCodes(kButtonCodes), IsEmpty());
    Advance(2500);
    Tap({50, 50});
    EXPECT_THAT(owner.TakeCodes(kButtonCodes), ElementsAre(GM_LBUTTONDOWN, GM_LBUTTONUP));

    desktop.PressFinger(OnScreen({50, 50}), 2);
    Advance(2500);
    Click({50, 50});
    EXPECT_EQ(GetMouseButtons(), 0u);
}

TEST_F(PointerInput, TheWheelCollectsPartsOfLines) {
    Open();
    MoveTo({30, 40});
    std::vector<std::pair<intptr_t, int>> turns;
    owner.onMessage = [&](const WindowMessage& message) {
        if (const auto* wheel = message.data.As<WheelRecord>()) {
            EXPECT_EQ(wheel->position, (Point{30, 40}));
            turns.emplace_back(message.value, wheel->notches);
        }
        return true;
    };
    for (const int delta : {120, 40, 20, 20, -240}) desktop.TurnWheel(delta);
    EXPECT_THAT(turns, ElementsAre(std::pair(3, 1), std::pair(1, 0), std::pair(1, 0), std::pair(-6, -2)));
}

TEST_F(PointerInput, APressElsewhereClosesTheMenuAndMayBeEaten) {
    Open();
    for (const platform::MouseButtonBit button : {kLeftButton, kRightButton}) {
        OpenMenu(true);
        Click({250, 150}, button);
        EXPECT_TRUE(menu.IsCreated());
        EXPECT_TRUE(window.IsActiveCaption());
        Click({10, 10}, button);
        EXPECT_FALSE(menu.IsCreated());
        EXPECT_THAT(owner.TakeCodes(kButtonCodes), IsEmpty());
    }
    OpenMenu(false);
    Click({10, 10});
    EXPECT_THAT(owner.TakeCodes(kButtonCodes), ElementsAre(GM_LBUTTONDOWN, GM_LBUTTONUP));

    OpenMenu(true);
    menu.SetMouseCapture(true);
    Click({-50, 10});  // on the bare desktop
    EXPECT_FALSE(CPhysicalWindow::IsMenuOpen());
    OpenMenu(true);
    desktop.SwitchToOtherProgram();
    EXPECT_FALSE(menu.IsCreated());
}

TEST_F(PointerInput, AFingerSlidesFromItsControlIntoTheMenu) {
    Open();
    desktop.PressFinger(OnScreen({250, 90}));
    window.SetMouseCapture(true);
    OpenMenu(true);
    window.HandOffPointer(menu);
    desktop.MoveFinger(OnScreen({250, 95}));
    desktop.MoveFinger(OnScreen({250, 130}));
    desktop.LiftFinger();
    EXPECT_THAT(owner.TakeCodes(), ElementsAre(GM_LBUTTONDOWN, GM_LBUTTONUP));
    EXPECT_EQ(menuOwner.messages.back().GetPosition(), (Point{50, 30}));
    EXPECT_THAT(menuOwner.TakeCodes(),
                ElementsAre(GM_CREATE, GM_LBUTTONDOWN, GM_MOUSEMOVE, GM_MOUSEMOVE, GM_LBUTTONUP));

    Tap({10, 10});  // is the window's again, and closes the menu
    EXPECT_FALSE(menu.IsCreated());
    EXPECT_THAT(menuOwner.TakeCodes(kButtonCodes), IsEmpty());
}

TEST_F(PointerInput, TracksEnteringRestingAndLeavingAndThenSleeps) {
    Open();
    MoveTo({10, 10});
    Advance(300);
    MoveTo({11, 10});
    Advance(410);
    EXPECT_THAT(owner.TakeCodes(kTrackingCodes), ElementsAre(GM_MOUSEENTER));
    Advance(10);
    EXPECT_THAT(owner.TakeCodes(kTrackingCodes), ElementsAre(GM_MOUSEHOVER));
    Advance(10000);
    EXPECT_LE(owner.TakeCodes({GM_TIMER}).size(), 20u);
    MoveTo({-10, 10});
    EXPECT_THAT(owner.TakeCodes(kTrackingCodes), ElementsAre(GM_MOUSELEAVE));
    Advance(10000);
    EXPECT_THAT(owner.messages, IsEmpty());

    MoveTo({10, 10});
    Advance(100);
    window.Minimize();
    Advance(1000);
    EXPECT_THAT(owner.TakeCodes(kTrackingCodes), ElementsAre(GM_MOUSEENTER, GM_MOUSELEAVE));
}

TEST_F(PointerInput, TellsTheOwnersHoverTargetsApart) {
    Open();
    std::string story;
    owner.onMessage = [&](const WindowMessage& message) {
        HoverTarget* const target = message.data.As<HoverTarget>();
        if (message.code == GM_MOUSEPOS) target->object = message.GetPosition().x < 100 ? "a" : "b";
        if (message.code >= GM_MOUSEENTER && message.code <= GM_MOUSELEAVE) {
            story += "+?-"[message.code - GM_MOUSEENTER];
            story += target ? static_cast<const char*>(target->object) : "W";
        }
        return false;
    };
    for (const int x : {10, 110, 120, 500}) {
        MoveTo({x, 10});
        Advance(300);
    }
    EXPECT_EQ(story, "+a+W-a+b-b-W");
}

using PointerSwitch = CTempFolderTest;

TEST_F(PointerSwitch, TheSecondRegistryKeyWins) {
    platform::SetRegistryFolders(folder_ + "/lasting", folder_ + "/volatile");
    const auto allow = [](const char* path, uint32_t value) {
        const platform::RegistryKey key = {platform::RegistryRoot::LocalMachine, path};
        EXPECT_TRUE(platform::CreateRegistryKey(key, false) &&
                    platform::WriteRegistryValue(key, "allow_pointer_api", value));
        return CPointerAPI::ReadAllowedSwitch();
    };
    EXPECT_TRUE(CPointerAPI::ReadAllowedSwitch());
    EXPECT_FALSE(allow("SOFTWARE\\Quorvane\\ZiVudidu", 0));
    EXPECT_TRUE(allow("SOFTWARE\\ZiVudidu", 1));
}

}  // namespace
