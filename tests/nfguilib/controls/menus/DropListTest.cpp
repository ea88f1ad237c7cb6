#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/menus/PopupMenu.h"
#include "nfguilib/physical/input/PointerAPI.h"

namespace nfgui {
namespace {

using Kinds = std::vector<NotifyKind>;

constexpr Rect kListRect = {20, 20, 300, 30};
constexpr Point kOnList = {60, 35};
constexpr uint32_t kSettledMs = 600;  // the menu takes releases, and the next press is no double-click

void Fill(CDropListItemList& entries, int count) {
    for (int i = 0; i < count; ++i) entries.AddItem(std::string(1, static_cast<char>('A' + i)), 100 + i);
}

class DropList : public CGuiBench {
protected:
    DropList() { OpenWindow(); }

    void Create(int count, int current = 0) {
        list = std::make_unique<CDropList>();
        Fill(list->GetEntries(), count);
        list->GetEntries().SelectIndex(current);
        list->Create(params);
    }
    void OpenByClick() {
        Click(kOnList);
        Advance(kSettledMs);
        owner.TakeKinds();
    }

    CDropListMenu& Menu() { return list->GetMenu(); }
    CDropListItem& Entry(int index) { return *list->GetEntries().GetItem(index); }
    Rect MenuRect() { return Menu().GetPhysicalWindow().GetWindowRect(); }
    Point OnRow(int row) { return window.ScreenToWindow(MenuRect().Origin() + Menu().GetRowRect(row).Centre()); }

    CDropListParams params = MakeParams<CDropListParams>(kListRect);
    std::unique_ptr<CDropList> list;
};

TEST(DropListItemList, FindsAndHandsOverEntries) {
    CDropListItemList entries;
    entries.AddItem("Left channel", 1).name = "left_only";
    entries.AddItem("Left", 2).text.Add("L");
    EXPECT_EQ(entries.FindByText("left")->value, 2);
    EXPECT_EQ(entries.FindByText("l")->value, 2);
    EXPECT_EQ(entries.FindByTextPrefix("LEFTOVER", 4)->value, 1);
    EXPECT_EQ(entries.FindByNamePrefix("Left_x", 5)->value, 1);
    EXPECT_EQ(entries.SelectByName("left"), nullptr);
    const CDropListItem* const second = entries.SelectByValue(2);

    CDropListItemList copy, heir;
    copy.CopyItems(entries);
    heir.TakeItems(entries);
    EXPECT_EQ(heir.GetCurrentItem(), second);
    EXPECT_NE(copy.GetCurrentItem(), second);
    EXPECT_EQ(copy.GetCurrentItem()->value, 2);
    EXPECT_EQ(entries.GetCurrentItem(), nullptr);
}

TEST_F(DropList, ClickOpensAndASecondClickChooses) {
    params.userData = 7;
    Create(3);
    Click(kOnList);
    ASSERT_TRUE(Menu().IsOpen());
    Click(OnRow(1));  // too soon
    EXPECT_EQ(owner.TakeKinds(), Kinds{CN_CLICKED});
    Advance(kSettledMs);
    Click(OnRow(2));

    ASSERT_EQ(owner.notifications.size(), 1u);
    EXPECT_EQ(owner.notifications[0].kind, CN_SELECTED);
    EXPECT_EQ(owner.notifications[0].value, 2);
    EXPECT_EQ(owner.notifications[0].secondValue, 7);
    EXPECT_EQ(list->GetCurrentValue(0), 102);
    EXPECT_EQ(list->GetShownText().Get(0), "C");
    EXPECT_FALSE(Menu().IsOpen());
}

TEST_F(DropList, OneGestureChoosesByMouseOrFinger) {
    Create(4);
    Press(kOnList);
    Advance(kSettledMs);
    for (const int row : {0, 1, 2}) MoveTo(OnRow(row));
    Release();
    EXPECT_EQ(list->GetCurrentIndex(), 2);
    EXPECT_EQ(owner.TakeKinds(), Kinds{CN_SELECTED});

    for (const bool countsAsMouse : {false, true}) {
        CPointerAPI::SetDisabled(countsAsMouse);
        for (const int chosen : {3, 1}) {  // the second time shows that the window still hears the finger
            Advance(kSettledMs);
            desktop.PressFinger(OnScreen(kOnList));
            Advance(kSettledMs);
            // Moving the cursor along, as the finger does, may be reported as a move of the mouse.
            for (int row = 0; row <= chosen; ++row) {
                desktop.MoveMouse(OnScreen(OnRow(row)));
                desktop.MoveFinger(OnScreen(OnRow(row)));
            }
            desktop.LiftFinger();
            EXPECT_EQ(list->GetCurrentIndex(), chosen);
            EXPECT_EQ(owner.TakeKinds(), Kinds{CN_SELECTED});
            EXPECT_FALSE(Menu().IsOpen());
            EXPECT_FALSE(list->GetLook().stateFlags & DrawFlag::kPressed);
        }
    }
    CPointerAPI::SetDisabled(false);
}

TEST_F(DropList, PressElsewhereClosesTheMenuAndDoesNothingElse) {
    Create(3);
    OpenByClick();
    MoveTo(OnRow(1));
    MoveTo(OnRow(2));
    Click(kOnList);
    EXPECT_FALSE(Menu().IsOpen());
    EXPECT_EQ(list->GetCurrentIndex(), 0);
    EXPECT_EQ(owner.TakeKinds(), Kinds{});
}

TEST_F(DropList, EscapeClosesTheMenuAndDoesNothingElse) {
    Create(3);
    OpenByClick();
    MoveTo(OnRow(1));
    owner.messages.clear();
    HitKey(kKeyEscape);
    EXPECT_FALSE(Menu().IsOpen());
    EXPECT_EQ(owner.TakeCodes({GM_KEYDOWN, GM_CHAR}), std::vector<WindowCode>{});
    Click(kOnList);
    EXPECT_TRUE(Menu().IsOpen());
}

TEST_F(DropList, IsWorkedByKeysAloneWhichReachNobodyElse) {
    params.focusRing = true;
    Create(4);
    Entry(2).grayed = true;
    list->SetFocus();
    owner.messages.clear();
    HitKey(kKeyReturn);
    ASSERT_TRUE(Menu().IsOpen());
    HitKey(kKeyDown);
    HitKey(kKeyDown);
    EXPECT_EQ(list->GetCurrentIndex(), 0) << "until it is chosen";
    HitKey(kKeySpace);
    Type(" ");
    desktop.RunPending();
    EXPECT_FALSE(Menu().IsOpen());
    EXPECT_EQ(list->GetCurrentIndex(), 3);
    EXPECT_EQ(owner.TakeKinds(), Kinds{CN_SELECTED});
    HitKey(kKeyUp);
    EXPECT_EQ(list->GetCurrentIndex(), 1);
    EXPECT_EQ(owner.TakeCodes({GM_KEYDOWN, GM_CHAR}), std::vector<WindowCode>{});
}

TEST_F(DropList, OnlyOrdinaryEntriesCanBeChosen) {
    Create(5);
    Entry(1).grayed = Entry(2).inactive = Entry(3).separator = Entry(4).spacer = true;
    OpenByClick();
    for (const int row : {1, 2, 3, 4}) Click(OnRow(row));
    EXPECT_TRUE(Menu().IsOpen());
    EXPECT_EQ(owner.TakeKinds(), Kinds{});
    EXPECT_LT(Menu().GetRowRect(3).height, Menu().GetRowRect(0).height);
    EXPECT_LT(Menu().GetRowRect(4).height, Menu().GetRowRect(3).height);
}

TEST_F(DropList, LongMenuScrollsByWheelAndWhileHeldPastItsEdge) {
    Create(10, 7);
    Press(kOnList);
    EXPECT_EQ(Menu().GetFirstVisible(), 4);
    Advance(kSettledMs);
    for (const int row : {0, 1, 2}) MoveTo(OnRow(row));
    MoveTo(kOnList);
    EXPECT_EQ(Menu().GetFirstVisible(), 3);
    Advance(310);
    EXPECT_EQ(Menu().GetFirstVisible(), 1);

    MoveTo(window.ScreenToWindow({MenuRect().Right() - 12, MenuRect().Centre().y}));  // let go over the scroll bar
    Release();
    MoveTo(kOnList);
    Advance(kSettledMs);
    EXPECT_EQ(Menu().GetFirstVisible(), 1);
    TurnWheel(-1);
    EXPECT_EQ(Menu().GetFirstVisible(), 4);
    TurnWheel(-1);
    EXPECT_EQ(Menu().GetFirstVisible(), 5);
    EXPECT_EQ(list->GetCurrentIndex(), 7);
}

TEST_F(DropList, SwipeScrollsAndATapChooses) {
    Create(20);
    OpenByClick();
    desktop.PressFinger(OnScreen(OnRow(4)));
    for (const int row : {3, 2, 1}) desktop.MoveFinger(OnScreen(OnRow(row)));
    Advance(kSettledMs);
    desktop.LiftFinger();
    Advance(kSettledMs);
    EXPECT_EQ(Menu().GetFirstVisible(), 3);
    EXPECT_EQ(owner.TakeKinds(), Kinds{});

    // The owner empties the list while the menu still shows the choice.
    owner.onNotify = [this](CControlNotify& notify) {
        EXPECT_EQ(notify.data.As<CDropListItem>()->value, 105);
        list->GetEntries().DeleteAllItems();
        list->UpdateSelection(true);
        return true;
    };
    Tap(OnRow(2));
    EXPECT_EQ(owner.TakeKinds(), Kinds{CN_SELECTED});
    EXPECT_TRUE(Menu().IsOpen());
    Advance(80);
    EXPECT_FALSE(Menu().IsOpen());
}

TEST_F(DropList, MenuKeepsItsCentreAndStaysOnTheMonitor) {
    params.maxMenuWidth = 200;
    params.menuRows = 1000;
    Create(5);
    list->Open();
    EXPECT_EQ(MenuRect().width, 200);
    EXPECT_NEAR(MenuRect().Centre().x, list->GetScreenRect().Centre().x, 1);
    EXPECT_GT(MenuRect().y, list->GetScreenRect().Centre().y);

    Menu().Close();
    window.SetPosition({100, 700});
    list->Open();
    EXPECT_LT(MenuRect().Bottom(), list->GetScreenRect().Centre().y);

    Create(60);
    list->Open();
    EXPECT_TRUE((Rect{0, 0, 1280, 800}).Contains(MenuRect()));
}

TEST_F(DropList, StepModePreviewsAndSkipsGrayedEntries) {
    params.stepMode = true;
    Create(3);
    Entry(1).grayed = true;
    Press(kOnList);
    EXPECT_EQ(list->GetShownText().Get(0), "C");
    MoveTo({60, 200});
    EXPECT_EQ(list->GetShownText().Get(0), "A");
    MoveTo(kOnList);
    Release();
    EXPECT_EQ(owner.TakeKinds(), (Kinds{CN_SELECTED, CN_CLICKED}));
    Click(kOnList);
    EXPECT_EQ(list->GetCurrentIndex(), 0);
    owner.TakeKinds();

    const char* const reasons[] = {"List is empty", "There are no more selections",
                                   "All other items are currently grayed"};
    for (const int count : {0, 1, 2}) {
        Create(count);
        if (count == 2) Entry(1).grayed = true;
        Press(kOnList);
        EXPECT_EQ(list->GetShownText().Get(0), reasons[count]);
        Release();
        EXPECT_EQ(owner.TakeKinds(), Kinds{CN_CLICKED});
    }
}

TEST_F(DropList, WheelStepsUnlessTheOwnerTakesIt) {
    Create(10, 1);
    list->SetFocus();
    MoveTo(kOnList);
    TurnWheel(1);
    EXPECT_EQ(list->GetCurrentIndex(), 0);
    EXPECT_EQ(owner.TakeKinds(), (Kinds{CN_WHEEL, CN_SELECTED}));
    list->GetEntries().GetItem(0)->grayed = true;
    list->SelectIndex(1);
    TurnWheel(1);
    EXPECT_EQ(list->GetCurrentIndex(), 1);
    list->SelectIndex(2);
    TurnWheel(1);
    EXPECT_EQ(list->GetCurrentIndex(), 1);
    owner.onNotify = [](CControlNotify&) { return true; };
    TurnWheel(-1);
    EXPECT_EQ(list->GetCurrentIndex(), 1);
}

TEST_F(DropList, KnobShowsTheMenuUntilItRests) {
    Create(10);
    for (int i = 0; i < 3; ++i) {
        list->ScrollAutoOpen(-2, 500);
        Advance(400);
    }
    EXPECT_EQ(list->GetCurrentIndex(), 6);
    EXPECT_EQ(Menu().GetFirstVisible(), 3);
    EXPECT_TRUE(Menu().IsOpen());
    Advance(200);
    EXPECT_FALSE(Menu().IsOpen());
}

TEST_F(DropList, EntryShowsItsToolTipBesideTheMenu) {
    Create(3);
    Entry(1).toolTip = "The second";
    OpenByClick();
    MoveTo(OnRow(1));
    Advance(GetHoverDelayMs() + 50);
    ASSERT_EQ(desktop.GetShownWindows().size(), 3u);
    EXPECT_GT(desktop.GetShownWindows().back()->GetRect().x, MenuRect().Centre().x);
    Menu().Close();
    EXPECT_EQ(desktop.GetShownWindows().size(), 1u);
}

TEST_F(DropList, MayBeDeletedInItsReport) {
    owner.onNotify = [this](CControlNotify& notify) {
        if (notify.kind == CN_SELECTED) list.reset();
        return false;
    };
    Create(3);
    OpenByClick();
    Click(OnRow(1));
    EXPECT_EQ(list, nullptr);
    EXPECT_EQ(desktop.GetShownWindows().size(), 1u);

    params.stepMode = true;
    Create(3);
    owner.TakeKinds();
    Click(kOnList);
    EXPECT_EQ(owner.TakeKinds(), Kinds{CN_SELECTED});
}

class PopupMenu : public CGuiBench {
protected:
    PopupMenu() {
        OpenWindow();
        Fill(popup->GetEntries(), 3);
    }
    void Open(Point onScreen = {200, 100}) {
        popup->Open({.manager = &manager, .target = &owner, .position = onScreen, .width = 150, .reportValue = 9});
        Advance(kSettledMs);
        WorkIn(popup->GetMenu().GetPhysicalWindow());
    }
    Point OnRow(int row) { return popup->GetMenu().GetRowRect(row).Centre(); }

    std::unique_ptr<CPopupMenu> popup = std::make_unique<CPopupMenu>();
};

TEST_F(PopupMenu, ReportsTheChoiceAndThenItsEnd) {
    Open({1270, 790});
    EXPECT_LT(OnScreen(OnRow(2)).y, 800);
    Click(OnRow(2));
    const CControlNotify chosen = owner.notifications.at(0);
    EXPECT_EQ(chosen.kindCode, ControlKind::PopupMenu);
    EXPECT_EQ(chosen.sender, popup.get());
    EXPECT_EQ(chosen.userData, 102);
    EXPECT_EQ(chosen.secondValue, 9);
    EXPECT_EQ(owner.TakeKinds(), (Kinds{CN_SELECTED, CN_PRESSCANCEL}));

    CRecordingOwner other;
    popup->GetEntries().GetItem(0)->callback = &other;
    Open();
    Click(OnRow(0), kRightButton);
    EXPECT_EQ(other.TakeKinds(), Kinds{CN_SELECTED});
    EXPECT_EQ(owner.TakeKinds(), Kinds{CN_PRESSCANCEL});
}

TEST_F(PopupMenu, ScrollsWhereTheMonitorIsTooLowForIt) {
    Fill(popup->GetEntries(), 17);
    desktop.SetMonitors({{{0, 0, 640, 240}, {0, 0, 640, 240}}});
    Open();
    const Rect shown = popup->GetMenu().GetPhysicalWindow().GetWindowRect();
    EXPECT_TRUE((Rect{0, 0, 640, 240}).Contains(shown));
    TurnWheel(-10);
    Click({shown.width / 3, shown.height - 15});
    EXPECT_EQ(owner.notifications.at(0).value, 19);
}

TEST_F(PopupMenu, ClosesOnEscapeAndWhenTheUserGoesElsewhere) {
    Open();
    Click({-50, -20});
    EXPECT_FALSE(popup->IsOpen());
    Open();
    HitKey(kKeyEscape);
    EXPECT_FALSE(popup->IsOpen());
    Open();
    desktop.SwitchToOtherProgram();
    EXPECT_FALSE(popup->IsOpen());
    EXPECT_EQ(owner.TakeKinds(), Kinds(3, CN_PRESSCANCEL));
}

TEST_F(PopupMenu, MayBeDeletedInEitherReport) {
    for (const NotifyKind last : {CN_SELECTED, CN_PRESSCANCEL}) {
        popup = std::make_unique<CPopupMenu>();
        Fill(popup->GetEntries(), 3);
        owner.onNotify = [this, last](CControlNotify& notify) {
            if (notify.kind == last) popup.reset();
            return true;
        };
        Open();
        Click(OnRow(1));
        Advance(kSettledMs);
        EXPECT_EQ(owner.TakeKinds().back(), last);
        EXPECT_EQ(desktop.GetShownWindows().size(), 1u);
    }
}

}  // namespace
}  // namespace nfgui
