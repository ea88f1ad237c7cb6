#include <gmock/gmock.h>

#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/skins/Skins.h"
#include "nfmenuguilib/fixture/DisplayBench.h"
#include "nfmenuguilib/items/keyboard/NfMenuOskWindow.h"
#include "nfmenuguilib/items/parameters/NfMenuItemEdit.h"

namespace nfgui {
namespace {

class MenuKeyboard : public CDisplayBench {
protected:
    CNfMenuOskWindow& Board() { return *edit.GetKeyboardWindow(); }
    std::string Typed() { return Board().GetEditBox().GetText(); }

    void TurnToAndPress(const std::string& label) {
        CListControl& keys = Board().GetKeyboard().GetList();
        const int index = keys.FindItemByText(label);
        ASSERT_GE(index, 0) << label;
        menu.OnKnobTurn(index - keys.GetSelectedIndex(), false);
        Keys("P");
    }

    CNfParameter& name =
        Declare({.key = "name", .title = "Name", .control = nfedit, .type = nfstring, .text = "Jazz", .maxText = 8});
    CNfMenuItemEdit& edit = root.Add<CNfMenuItemEdit>(name, display);
};

TEST_F(MenuKeyboard, TheKnobTypesAndOkTakesTheTrimmedText) {
    Open({640, 480}, 10);
    Keys("RLLR>>>>R>R");
    EXPECT_EQ(Typed(), "Jaaab") << "the fifth detent is the first step";
    Keys("URDDD");
    EXPECT_EQ(Typed(), "Jaaabb ");
    SavePicture("menu-keyboard");
    Keys("RRR");
    EXPECT_EQ(Typed().size(), 8U);
    Keys("L");
    EXPECT_EQ(name.GetValueText(), "Jazz");
    TurnToAndPress("Ok");
    EXPECT_EQ(name.GetValueText(), "Jaaabb");
    EXPECT_EQ(menu.GetFocusedItem(), &edit);
    EXPECT_EQ(edit.GetKeyboardWindow(), nullptr);
}

TEST_F(MenuKeyboard, EveryOtherWayOutChangesNothing) {
    Open({640, 480}, 10);
    const std::function<void()> ways[] = {
        [this] { TurnToAndPress("Abort"); },
        [this] { HitKey(kKeyEscape); },
        [this] { Board().GetPhysicalWindow().PostClose(); },
        [this] { menu.Enter(root); },
        [this] { name.SetForcedGray(true), TurnToAndPress("Ok"); },
    };
    for (const auto& leave : ways) {
        HitKey(kKeyRight);
        Type("y");
        HitKey(kKeyRight);  // goes to the menu window, as the knob
        ASSERT_EQ(Typed(), "Jazzya");
        leave();
        Advance(1);
        EXPECT_EQ(name.GetValueText(), "Jazz");
        ASSERT_EQ(edit.GetKeyboardWindow(), nullptr);
    }
    EXPECT_EQ(host.closeRequests, 1);
}

TEST_F(MenuKeyboard, APasswordIsNeverShown) {
    Start();
    EXPECT_EQ(screen.GetFocused().hintText, "Jazz");
    name.editStyle = kNfEditPassword;
    edit.Refresh();
    EXPECT_EQ(screen.Read(), "Root|>Name: ********");
    EXPECT_EQ(screen.GetFocused().hintText, "");

    Open({640, 480}, 10);
    Keys("R");
    EXPECT_TRUE(Board().GetEditBox().GetControlParams().password);
}

TEST_F(MenuKeyboard, OnlyAVeryWideWindowHasTheTextBesideTheKeys) {
    skin = CreateMonoSkin();
    for (const auto& [size, isBeside] : {std::pair{Size{244, 68}, false}, {{475, 100}, false}, {{500, 100}, true}}) {
        Open(size, 6);
        Keys("R");
        const CNfMenuOskWindow::Areas areas = Board().GetAreas();
        EXPECT_EQ(areas.edit.x >= areas.keyboard.Right(), isBeside) << size.width;
        EXPECT_TRUE(areas.edit.Intersection(areas.keyboard).IsEmpty());
        SavePicture("menu-keyboard-" + std::to_string(size.width));
        menu.Enter(root);
        host.Destroy();
    }
}

}  // namespace
}  // namespace nfgui
