#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/list/ListControl.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// Makes up its rows, and insists on being locked when they are read.
class CCountingSource final : public CListControlItemList_Interface {
public:
    int GetCount() override { return 10000; }
    CListControlItem_Interface* GetItem(int index) override {
        EXPECT_EQ(lockCount, 1);
        ++readCount;
        item_.SetColumnText(0, ("Channel " + std::to_string(index)).c_str());
        return &item_;
    }
    void Lock() override { ++lockCount; }
    void Unlock() override { --lockCount; }

    int lockCount = 0;
    int readCount = 0;

private:
    CListControlItem item_;
};

class ListControl : public CGuiBench {
protected:
    static constexpr Point kOutside = {390, 290};

    // Ten rows with a pitch of 20.2 pixels.
    ListControl() {
        OpenWindow();
        typeFace.CreateFont({.faceName = "Tahoma", .height = 15});
        params = MakeParams<CListControlParams>({20, 30, 240, 200});
        params.frameElement = Element::Plain;
        params.typeFace = &typeFace;
    }

    void Create(int count) {
        list = std::make_unique<CListControl>();
        for (int i = 0; i < count; ++i) list->AddItem(std::make_unique<CListControlItem>("Entry " + std::to_string(i)));
        list->Create(params);
        list->Refresh(true);
    }
    Point At(int index) { return list->GetCellRect(index).Centre() + params.rect.Origin(); }
    std::vector<std::pair<NotifyKind, int>> TakeReports() {
        std::vector<std::pair<NotifyKind, int>> reports;
        for (const CControlNotify& each : std::exchange(owner.notifications, {})) {
            reports.emplace_back(each.kind, each.value);
        }
        return reports;
    }
    void ExpectShownAsIfDrawnAnew() {
        const CBitmapDC shown = TakeScreenshot();
        list->InvalidateAndRefresh(true);
        EXPECT_TRUE(std::ranges::equal(shown.GetBits(), TakeScreenshot().GetBits()));
    }

    CTypeFace typeFace;
    CListControlParams params;
    CCountingSource source;
    std::unique_ptr<CListControl> list;
};

TEST(ListGeometry, RowsFillTheHeightAndMakeRoomForTheScrollBar) {
    CListControlParams params;
    CListGeometry geometry;
    geometry.ArrangeList(params, {5, 7, 100, 200}, 11, 15);
    EXPECT_EQ(geometry.GetSlotCount(), 10);
    EXPECT_EQ(geometry.GetSlot(3), (Rect{5, 68, 70, 18}));
    EXPECT_EQ(geometry.GetSlot(9).Bottom(), 207);
    EXPECT_EQ(geometry.GetScrollBarRect(), (Rect{77, 7, 28, 200}));

    params.fillToCount = true;
    geometry.ArrangeList(params, {5, 7, 100, 200}, 4, 15);
    EXPECT_DOUBLE_EQ(geometry.GetPitch(), 50.5);
    EXPECT_FALSE(geometry.GetScrollBarRect());
}

TEST(ListGeometry, ABalancedGridShortensItsFirstColumns) {
    for (const bool balance : {false, true}) {
        CListControlParams params;
        params.columns = 3;
        params.rows = 4;
        params.balanceGrid = balance;
        CListGeometry geometry;
        geometry.ArrangeGrid(params, {0, 0, 304, 200}, 10);
        std::vector<int> cellsPerColumn(3);
        for (int slot = 0; slot < 10; ++slot) ++cellsPerColumn.at(geometry.GetSlot(slot).x / 100);
        EXPECT_EQ(cellsPerColumn, (balance ? std::vector{3, 3, 4} : std::vector{4, 4, 2}));
    }
}

TEST_F(ListControl, BearsFormsThatLeaveNoRoom) {
    for (const Size size : {Size{240, 200}, Size{240, 8}, Size{3, 200}, Size{0, 0}}) {
        for (const int form : {0, 1, 2, 3}) {
            params.rect = Rect::At({20, 30}, size);
            params.horizontal = form & 1;
            params.gridMode = form & 2;
            params.columns = size.width == 240 ? 0 : 10;
            params.releaseLookBack = 7;
            Create(30);
            Drag({21, 31}, {22, 60});
            Tap({21, 31});
            TurnWheel(-1);
            list->HandleKey(kKeyEnd);
            EXPECT_EQ(list->GetSelectedIndex(), 29);
        }
    }
}

TEST_F(ListControl, TheMouseSelectsAsItPressesAndCommitsAsItLetsGo) {
    Create(5);
    list->GetItem(4)->disabled = true;
    Drag(At(1), At(2), 1);
    EXPECT_THAT(TakeReports(), ElementsAre(Pair(CN_ITEMHOT, 1), Pair(CN_ITEMHOT, 2), Pair(CN_ITEMSELECT, 2)));
    ExpectShownAsIfDrawnAnew();

    DoubleClick(At(2));
    EXPECT_THAT(TakeReports(), ElementsAre(Pair(CN_ITEMHOT, 2), Pair(CN_ITEMSELECT, 2), Pair(CN_ITEMDBLCLICK, 2)));

    // Quick clicks on neighbours are no double-click, however near the two lie.
    const Point seam = {At(1).x, (At(1).y + At(2).y) / 2};
    Click(seam + Point{0, 3});
    Advance(100);
    Click(seam - Point{0, 3});
    EXPECT_THAT(TakeReports(),
                ElementsAre(Pair(CN_ITEMHOT, 2), Pair(CN_ITEMSELECT, 2), Pair(CN_ITEMHOT, 1), Pair(CN_ITEMSELECT, 1)));
    Advance(1000);
    Click(At(2));
    TakeReports();

    Drag(At(0), kOutside, 1);
    EXPECT_THAT(TakeReports(), ElementsAre(Pair(CN_ITEMHOT, 0)));
    EXPECT_EQ(list->GetSelectedIndex(), 2);

    Click(At(4));
    EXPECT_THAT(TakeReports(), testing::Contains(Pair(CN_ITEMCLICK, 4)));
    EXPECT_EQ(list->GetSelectedIndex(), 2);
}

TEST_F(ListControl, ScrollsByWheelScrollBarAndAPointerHeldBeyondIt) {
    Create(100);
    Click(At(0));
    TurnWheel(-2);
    EXPECT_EQ(list->GetFirstVisible(), 6);

    Press(At(8));
    MoveTo({100, 280});
    Advance(1000);
    Release();
    EXPECT_THAT(list->GetFirstVisible(), testing::AllOf(testing::Ge(10), testing::Le(12)));

    Drag({246, 65}, {246, 290});
    EXPECT_EQ(list->GetFirstVisible(), 90);
    EXPECT_EQ(list->GetSelectedIndex(), 0);
    ExpectShownAsIfDrawnAnew();

    while (list->GetItemCount() > 3) list->DeleteLastItem();
    list->Refresh(true);
    EXPECT_EQ(list->GetFirstVisible(), 0);
    EXPECT_THAT(list->GetChildren().GetWindows(), IsEmpty());
}

TEST_F(ListControl, AFingerSwipesAlongTheListAndSelectsByTapping) {
    for (const bool horizontal : {false, true}) {
        params.horizontal = horizontal;
        Create(100);
        const Point from = OnScreen(At(8));
        desktop.PressFinger(from);
        for (int step = 1; step <= 16; ++step) {
            Advance(10);
            desktop.MoveFinger(from - (horizontal ? Point{10 * step, 0} : Point{0, 10 * step}));
        }
        desktop.LiftFinger();
        const int atRelease = list->GetFirstVisible();
        EXPECT_GE(atRelease, 6);
        Advance(2000);
        EXPECT_GT(list->GetFirstVisible(), atRelease);
        EXPECT_FALSE(list->IsScrolling());
        EXPECT_THAT(TakeReports(), IsEmpty());

        const int index = list->GetFirstVisible() + 2;
        Tap(At(index));
        Advance(1000);
        Tap(At(index));
        EXPECT_THAT(TakeReports(), ElementsAre(Pair(CN_ITEMSELECT, index), Pair(CN_ITEMSELECT, index)));
    }
}

TEST_F(ListControl, KeysMoveTheSelection) {
    Create(30);
    const struct {
        int selected, first, key, newSelected, newFirst;
    } cases[] = {{3, 0, kKeyPageDown, 9, 0}, {9, 0, kKeyPageDown, 18, 9}, {9, 5, kKeyPageUp, 5, 5},
                 {15, 15, kKeyPageUp, 6, 6}, {5, 5, kKeyPageUp, 0, 0},    {-1, 5, kKeyEnd, 29, 20},
                 {2, 15, kKeyHome, 0, 0},    {2, 15, kKeyDown, 15, 15},   {2, 15, kKeyUp, 24, 15},
                 {29, 20, kKeyDown, 29, 20}};
    for (const auto& each : cases) {
        list->SetSelectionAndFirst(each.selected, each.first, false);
        EXPECT_TRUE(list->HandleKey(each.key));
        EXPECT_THAT(std::pair(list->GetSelectedIndex(), list->GetFirstVisible()), Pair(each.newSelected, each.newFirst))
            << "key " << each.key << " at " << each.selected;
    }
    desktop.PressKey(kKeyControl);
    list->HandleKey(kKeyHome);
    EXPECT_THAT(std::pair(list->GetSelectedIndex(), list->GetFirstVisible()), Pair(29, 0));
    for (const int first : {9, 18}) {
        list->HandleKey(kKeyPageDown);
        EXPECT_EQ(list->GetFirstVisible(), first);
    }
    EXPECT_FALSE(list->HandleKey('A'));
}

TEST_F(ListControl, AGridShowsTheHeldCellAndForgivesASlipAtTheRelease) {
    params.gridMode = params.frameAllEntries = params.showToolTips = true;
    params.elementId = Element::Button;
    params.columns = params.rows = 3;
    params.releaseLookBack = 80;
    Create(9);
    Press(At(4));
    Advance(300);
    EXPECT_EQ(desktop.GetShownWindows().size(), 2u);
    MoveTo(At(5));
    Advance(20);
    Release();
    EXPECT_EQ(list->GetSelectedIndex(), 4);
    EXPECT_EQ(desktop.GetShownWindows().size(), 1u);
    ExpectShownAsIfDrawnAnew();
}

TEST_F(ListControl, ReadsOnlyTheVisibleRowsOfASourceAndUnderItsLock) {
    params.itemSource = &source;
    Create(0);
    Click(At(0));
    source.readCount = 0;
    TurnWheel(-1000);
    EXPECT_EQ(list->GetFirstVisible(), 3000);
    EXPECT_EQ(source.readCount, 10);
    EXPECT_EQ(source.lockCount, 0);
}

TEST_F(ListControl, MayBeDeletedInAnyNotification) {
    params.itemSource = &source;
    for (const NotifyKind kind : {CN_ITEMHOT, CN_ITEMSELECT, CN_ITEMDBLCLICK}) {
        Create(0);
        owner.onNotify = [&](CControlNotify& notify) {
            if (notify.kind != kind) return false;
            list.reset();
            EXPECT_EQ(source.lockCount, 0);
            return false;
        };
        DoubleClick(At(1));
        Advance(1000);
        EXPECT_FALSE(list);
        EXPECT_EQ(source.lockCount, 0);
    }
}

}  // namespace
}  // namespace nfgui
