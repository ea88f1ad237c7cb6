#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/windows/ToolTip.h"

using namespace nfgui;

namespace {

class ToolTip : public CGuiBench {
protected:
    ToolTip() {
        OpenWindow();
        frame.Create({.rect = {0, 0, 300, 60}, .manager = &manager});
        control.Create({.rect = {10, 10, 200, 50}, .parent = &frame, .toolTipText = "Input gain,\nbefore the AGC"});
    }

    // Empty when none is shown.
    Rect GetBox() {
        const platform::CSimulatedWindow& top = *desktop.GetShownWindows().back();
        return top.GetSetup().isPopup ? top.GetRect() : Rect{};
    }
    Rect Show(const CToolTipParams& request) {
        manager.HideToolTipFor(nullptr);
        manager.ShowToolTip(nullptr, request);
        return GetBox();
    }

    CVirtualWindow frame, control;
};

TEST_F(ToolTip, ShowsUnderTheControlOnceThePointerRests) {
    MoveTo({20, 20});
    Advance(300);
    MoveTo({25, 20});  // starts the wait anew
    Advance(300);
    MoveTo({29, 20});  // does not
    EXPECT_TRUE(GetBox().IsEmpty());
    Advance(110);
    EXPECT_EQ(GetBox().Origin(), OnScreen({37, 60}));
    EXPECT_TRUE(window.IsActiveCaption());
    EXPECT_EQ(GetShownColour({39, 62}), skin->GetColours().toolTip.face & nfdraw::kColourMask);
    SavePicture("tooltip");
    MoveTo({9, 20});
    EXPECT_TRUE(GetBox().IsEmpty());
}

TEST_F(ToolTip, FollowsTheTextOfItsControlWhileItIsOpen) {
    MoveTo({20, 20});
    Advance(410);
    const int width = GetBox().width;
    control.SetToolTipText("Input gain, before the AGC: 3.5 dB");
    EXPECT_GT(GetBox().width, width);
    manager.ShowToolTipText(&control, "Grayed out", {600, 400});  // a text of its own
    const Rect box = GetBox();
    control.SetToolTipText("Input gain, before the AGC: 4 dB");
    EXPECT_EQ(GetBox(), box);
}

TEST_F(ToolTip, StaysAwayAfterAClickAndWhenSwitchedOff) {
    const std::function<void()> reasons[] = {[&] {
                                                 Click({20, 20});
                                             },
                                             [&] { window.SetSendHover(false); },
                                             [&] { window.SetSendHover(true), SetHoverDelayMs(0); }};
    for (const auto& reason : reasons) {
        MoveTo({20, 200});
        MoveTo({20, 20});
        reason();
        Advance(2000);
        EXPECT_TRUE(GetBox().IsEmpty());
    }
}

TEST_F(ToolTip, ClosesOnAMoveANewPressOrInTime) {
    const auto survives = [&](const std::function<void()>& act) {
        Show({.text = "Hint", .position = {600, 600}});
        Advance(20);
        act();
        Advance(20);
        return !GetBox().IsEmpty();
    };
    Press({100, 200});
    EXPECT_TRUE(survives([&] { MoveTo({125, 200}), Release(); }));
    EXPECT_FALSE(survives([&] { MoveTo({125, 226}); }));
    EXPECT_FALSE(survives([&] { desktop.PressMouse(kRightButton); }));
    EXPECT_TRUE(survives([&] { Advance(9960); }));
    EXPECT_FALSE(survives([&] { Advance(10010); }));
}

TEST_F(ToolTip, HangsOnItsAnchorAndKeepsInItsBounds) {
    const Point at = {600, 400};
    const Rect box = Show({.text = "Hint", .position = at});
    const auto [w, h] = box.GetSize();
    const Point shifts[] = {{0, 0},   {-w, 0},      {-w, -(h - 5) / 2}, {0, -h},
                            {-w, -h}, {-w / 2, -h}, {-w / 2, h},        {0, -(h - 5) / 2}};
    for (int anchor = 0; anchor < 8; ++anchor) {
        EXPECT_EQ(Show({.text = "Hint", .position = at, .anchor = ToolTipAnchor{anchor}}).Origin(),
                  at + shifts[anchor]);
    }
    EXPECT_EQ(manager.TestToolTipText("Hint", {1270, 5}, ToolTipAnchor::BottomLeft),
              (OffMonitorEdges{.right = true, .top = true}));
    EXPECT_EQ(Show({.text = "Hint", .position = {1270, 5}}).Right(), 1280);

    const Rect narrow = {500, 300, 120, 300};
    const Rect wrapped =
        Show({.text = "A text that is a good deal wider than its bounds", .position = at, .bounds = narrow});
    EXPECT_TRUE(narrow.Contains(wrapped));
    EXPECT_GT(wrapped.height, 2 * h - 7);
    SavePicture("tooltip-wrapped");
    const CToolTipParams tight = {
        .text = "Hint", .bounds = Rect{0, 0, w - 1, 99}, .fallbackFaces = {skin->GetTypeFace(9)}};
    EXPECT_LT(Show(tight).width, w);
}

TEST_F(ToolTip, IsRedrawnOnlyForAnotherTextOrPlace) {
    Show({.text = "Hint", .position = {600, 400}});
    desktop.RunPending();
    platform::CSimulatedWindow& shown = *desktop.GetShownWindows().back();
    shown.flushedPixels = 0;
    manager.ShowToolTipText(nullptr, "Hint", {600, 400});
    desktop.RunPending();
    EXPECT_EQ(shown.flushedPixels, 0);
    const int width = GetBox().width;
    manager.ShowToolTipText(nullptr, "A longer hint", {600, 400});
    desktop.RunPending();
    EXPECT_GT(shown.GetRect().width, width);
    EXPECT_GT(shown.flushedPixels, 0);
}

}  // namespace
