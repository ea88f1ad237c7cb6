#include <random>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/adjust/ProgressAdjustBar.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/menus/PopupMenu.h"

namespace nfgui {
namespace {

// The controls that hold the pointer or a window of their own, under a wild user and an owner that replaces them
// inside their reports.
class RandomInput : public CGuiBench {
protected:
    int Below(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }

    void Refill(CDropListItemList& entries) {
        entries.DeleteAllItems();
        for (int left = Below(12); left > 0; --left) {
            CDropListItem& entry = entries.AddItem("Entry", left);
            entry.separator = Below(8) == 0;
            entry.toolTip = "Tip";
        }
    }

    void Rebuild() {
        auto listParams = MakeParams<CDropListParams>({10, 10, 120, 40});
        listParams.stepMode = Below(4) == 0;
        list = std::make_unique<CDropList>();
        Refill(list->GetEntries());
        list->Create(listParams);

        auto barParams = MakeParams<CProgressAdjustBarParams>({130, 10, 60, 80});
        barParams.reportRelease = barParams.valueToolTip = true;
        barParams.releaseHistory = Below(30);
        bar = std::make_unique<CProgressAdjustBar>();
        bar->Create(barParams);
    }

    void OpenPopup() {
        popup = std::make_unique<CPopupMenu>();
        Refill(popup->GetEntries());
        popup->Open({.manager = &manager, .target = &owner, .position = GetCursorPos(), .width = 80, .rows = 4});
    }

    void Act() {
        const Point point = OnScreen({Below(200), Below(160)});
        const auto button = Below(4) == 0 ? kRightButton : kLeftButton;
        const int act = Below(12);
        if (act < 3) return desktop.MoveMouse(point);
        if (act < 6) return GetMouseButtons() & button ? desktop.ReleaseMouse(button) : desktop.PressMouse(button);
        if (act == 6) return TurnWheel(Below(5) - 2);
        if (act > 7) return Advance(static_cast<uint32_t>(Below(200)));
        desktop.PressFinger(point);
        Advance(static_cast<uint32_t>(Below(400)));
        for (int moves = Below(4); moves > 0; --moves) desktop.MoveFinger(point + Point{0, Below(90)});
        desktop.LiftFinger();
    }

    std::minstd_rand random;
    std::unique_ptr<CDropList> list;
    std::unique_ptr<CProgressAdjustBar> bar;
    std::unique_ptr<CPopupMenu> popup;
};

TEST_F(RandomInput, LeavesNoMenuCaptureOrHiddenCursorBehind) {
    OpenWindow({200, 160});
    Rebuild();
    int choices = 0;
    bool isMeddling = false;
    owner.onNotify = [&](CControlNotify& notify) {
        choices += notify.kind == CN_SELECTED;
        if (std::exchange(isMeddling, true)) return false;
        if (notify.kind == CN_RCLICK) OpenPopup();
        if (Below(10) == 0) Refill(list->GetEntries());
        if (Below(20) == 0) Rebuild();
        return isMeddling = false;
    };
    for (int round = 0; round < 100; ++round) {
        for (int i = 0; i < 40; ++i) Act();
        for (const auto button : {kLeftButton, kRightButton}) desktop.ReleaseMouse(button);
        Click({5, 150});
        desktop.MoveMouse({0, 0});
        desktop.SwitchToOtherProgram();
        Advance(200);
        ASSERT_FALSE(CPhysicalWindow::IsMenuOpen()) << round;
        ASSERT_FALSE(window.HasMouseCapture()) << round;
        ASSERT_NE(Shown(window).cursor.shape, CursorShape::Hidden) << round;
    }
    owner.onNotify = {};
    EXPECT_GT(choices, 10);
}

}  // namespace
}  // namespace nfgui
