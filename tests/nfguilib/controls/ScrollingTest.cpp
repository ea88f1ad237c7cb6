#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/SplitHandle.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/controls/scrolling/SwipeScroll.h"

namespace nfgui {
namespace {

using testing::ElementsAre;

class Scrolling : public CGuiBench {
protected:
    void SetUp() override { OpenWindow(); }
    void CreateBar(int total, int page) {
        auto params = MakeParams<CScrollBarControlParams>({20, 20, 20, 200});
        params.total = total;
        params.page = page;
        bar.Create(params);
    }
    std::vector<intptr_t> TakeValues() {
        std::vector<intptr_t> values;
        for (const CControlNotify& notify : std::exchange(owner.notifications, {})) values.push_back(notify.value);
        return values;
    }

    CScrollBarControl bar;
};

TEST_F(Scrolling, TheTrackPagesWithRepeatAndALongListKeepsItsRow) {
    CreateBar(10000, 20);
    Press({30, 200});
    Advance(240);
    EXPECT_THAT(TakeValues(), ElementsAre(0, 20));
    Advance(120);
    Release();
    Advance(500);
    EXPECT_THAT(TakeValues(), ElementsAre(40, 60, 60));
    TurnWheel(-1);
    TurnWheel(100);
    EXPECT_THAT(TakeValues(), ElementsAre(63, 0));
}

TEST_F(Scrolling, TheThumbReportsEachPositionOnce) {
    CreateBar(5, 3);
    Drag({30, 50}, {30, 280}, 46);
    EXPECT_THAT(TakeValues(), ElementsAre(0, 1, 2, 2));
    bar.SetScrollInfo(4, 3, 4, true);
    EXPECT_EQ(bar.GetPosition(), 1);
    bar.SetScrollInfo(4, 3, 0, true);
    Drag({30, 50}, {30, 280});
    EXPECT_THAT(owner.TakeKinds(), ElementsAre(CN_SCROLLSTART, CN_SCROLLEND));
}

TEST_F(Scrolling, ASwipeGlidesOnAndATapDoesNot) {
    struct View : CSwipeScroll_Callback {
        int GetSwipePos() override { return row; }
        void SetSwipePos(int position) override { row = position; }
        bool IsSwipeHeld() override { return isHeld; }
        int row = 0;
        bool isHeld = true;
    } view;
    CSwipeScroll swipe;
    swipe.SetCallback(&view);
    ASSERT_TRUE(swipe.Begin(1000, 20));
    for (int step = 1; step <= 20; ++step) {
        swipe.Move(1000 - 20 * step);
        Advance(10);
    }
    view.isHeld = false;
    EXPECT_TRUE(swipe.IsSwipe(600));
    EXPECT_EQ(view.row, 20);
    Advance(700);
    EXPECT_NEAR(view.row, 37.5, 0.5);
    EXPECT_FALSE(swipe.IsActive());

    const int row = view.row;
    swipe.Begin(100, 20);
    EXPECT_FALSE(swipe.IsSwipe(109));
    Advance(100);
    EXPECT_EQ(view.row, row);
}

TEST_F(Scrolling, ASplitHandleFollowsThePointerWithinItsRange) {
    CSplitHandle handle;
    auto params = MakeParams<CSplitHandleParams>({20, 100, 40, 20});
    handle.Create(params);
    handle.SetRange(50, 157);
    for (int position = 50; position <= 157; ++position) {
        handle.SetPosition(position);
        ASSERT_EQ(handle.GetPosition(), position);
    }
    handle.SetPosition(100);
    owner.onNotify = [&](CControlNotify& notify) {
        params.rect.y = static_cast<int>(notify.value);
        handle.Create(params);
        return true;
    };
    Drag({30, 110}, {30, 270});
    EXPECT_THAT(TakeValues(), ElementsAre(100, 140, 157, 157));
    EXPECT_FALSE(handle.IsDragging());
}

}  // namespace
}  // namespace nfgui
