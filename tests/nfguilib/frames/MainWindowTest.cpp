#include <algorithm>

#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/frames/MainWindowGL.h"
#include "nfguilib/frames/TitleBar.h"

namespace nfgui {
namespace {

using testing::ElementsAre;

// A button in a frame, added in the order that is the hard one for placing.
class CSampleWindow : public CMainWindowGL {
public:
    std::vector<std::string> clicked;
    std::function<void()> onClick;
    int paintings = 0;

private:
    void PaintBackground() override {
        ++paintings;
        CMainWindowGL::PaintBackground();
    }
    void Layout(const Rect& area, bool first) override {
        if (first) {
            DeleteAllItems();
            CPageLayoutItem* const frame = AddItem(ItemKind::Frame, 0, "frame");
            frame->GetParams()->elementId = Element::Panel;
            AddItem(ItemKind::PushButton, 0, "go")->parentItem = frame;
        }
        FindItem("FRAME")->SetRect({area.Right() - 120, area.y + 10, 100, 100});
        FindItem("go")->SetRect({10, 10, 80, 30});
        PlaceAll(first);
    }
    bool OnControlNotify(CControlNotify& notify) override { return OnInboundMessage(notify); }
    bool OnItemNotify(const CPageLayoutItemNotify& from) override {
        if (from.notify.kind != CN_CLICKED) return false;
        clicked.push_back(from.item.name);
        if (const auto act = onClick) act();
        return true;
    }
};

class MainWindow : public CGuiBench {
protected:
    void Open() {
        ASSERT_NE(main->Create(params), 0u);
        WorkIn(main->GetPhysicalWindow());
        desktop.RunPending();
    }
    CPushButton& Button(CTitleBar::Button which) { return *main->GetTitleBar().GetButton(which); }
    Point CentreOf(const CVirtualWindow& control) { return Rect::At(control.GetOffset(), control.GetSize()).Centre(); }

    CMainWindowParams params;
    std::unique_ptr<CSampleWindow> main = std::make_unique<CSampleWindow>();
};

TEST_F(MainWindow, IsPaintedOnceBeforeItAppears) {
    Open();
    EXPECT_EQ(main->paintings, 1);
}

TEST_F(MainWindow, ItsTitleBarMovesMaximisesAndClosesIt) {
    Open();
    const CPhysicalWindow& physical = main->GetPhysicalWindow();
    Drag({150, 12}, {250, 62});
    const Rect moved = physical.GetWindowRect();
    EXPECT_EQ(moved.Origin(), params.rect.Origin() + (Point{100, 50}));

    Click(CentreOf(Button(CTitleBar::kMaximise)));
    EXPECT_EQ(physical.GetWidth(), 1280);
    EXPECT_EQ(Button(CTitleBar::kMaximise).GetToolTipText(), "Restore");
    Click(CentreOf(*main->FindItem("go")->GetControl()));
    EXPECT_THAT(main->clicked, ElementsAre("go"));
    DoubleClick({150, 12});
    EXPECT_EQ(physical.GetWindowRect(), moved);

    Click(CentreOf(Button(CTitleBar::kClose)));
    EXPECT_FALSE(main->IsCreated());
    EXPECT_EQ(main->GetSkin(), nullptr);
    Open();
    EXPECT_TRUE(Button(CTitleBar::kClose).IsVisible());
}

TEST_F(MainWindow, ShowsOnlyTheButtonsThatApply) {
    params.maximisable = false;
    params.dockable = true;
    params.rect = {450, 300, 400, 200};
    Open();
    EXPECT_FALSE(Button(CTitleBar::kMaximise).IsVisible() || Button(CTitleBar::kDock).IsVisible());
    EXPECT_EQ(Button(CTitleBar::kMinimise).GetRect(), Button(CTitleBar::kMaximise).GetRect());

    main->GetPhysicalWindow().SetPosition({450, 0});
    EXPECT_EQ(Button(CTitleBar::kDock).GetToolTipText(), "Dock to Top");
    Click(CentreOf(Button(CTitleBar::kDock)));
    EXPECT_EQ(main->GetPhysicalWindow().GetDockEdge(), ScreenEdge::Top);
    EXPECT_FALSE(main->GetTitleBar().IsVisible());
    EXPECT_EQ(main->GetManager().GetTitleBarHeight(), 0);
}

TEST_F(MainWindow, TitleAndStatusTextShareANarrowBar) {
    params.rect = {100, 100, 360, 200};
    Open();
    const auto shownWith = [this](const char* title, const char* status) {
        CStringAbbr text;
        text = title;
        main->SetTitle(text);
        main->SetStatusText(status);
        return TakeScreenshot(Rect::At(params.rect.Origin(), {360, 30}));
    };
    const CBitmapDC bare = shownWith("", "");
    const CBitmapDC status = shownWith("", "Version 1.0");
    const CBitmapDC both = shownWith("The transmitter on the hill behind the town", "Version 1.0");
    const auto differInColumn = [](int x, const CBitmapDC& a, const CBitmapDC& b) {
        const Rect column = {x, 0, 1, a.GetHeight()};
        return !std::ranges::equal(a.Cropped(column).GetBits(), b.Cropped(column).GetBits());
    };
    int x = 0, titleColumns = 0;
    for (; !differInColumn(x, status, bare); ++x) titleColumns += differInColumn(x, both, bare);
    EXPECT_GT(titleColumns, 80);
    for (; x < bare.GetWidth(); ++x) EXPECT_FALSE(differInColumn(x, both, status)) << x;
}

TEST_F(MainWindow, ItsMenuCarriesOutTheChoice) {
    for (const bool byKey : {true, false}) {
        Open();
        MoveTo({100, 100});
        byKey ? HitKey(kKeySpace, kAltBit) : Click({100, 12}, kRightButton);
        ASSERT_EQ(desktop.GetShownWindows().size(), 2u);
        const Rect menu = desktop.GetShownWindows().back()->GetRect();
        Advance(600);
        Click(main->GetPhysicalWindow().ScreenToWindow({menu.Centre().x, menu.Bottom() - 16}));
        Advance(200);
        EXPECT_FALSE(main->IsCreated());
    }
}

TEST_F(MainWindow, MayBeDeletedByItsOwnButton) {
    Open();
    main->onClick = [this] { main.reset(); };
    Click(CentreOf(*main->FindItem("go")->GetControl()));
    EXPECT_EQ(main, nullptr);
    EXPECT_TRUE(desktop.GetShownWindows().empty());
}

TEST_F(MainWindow, HelpReachesAControlInAFrame) {
    OpenWindow();
    CPageLayout layout;
    layout.itemTemplate.manager = &manager;
    CPageLayoutItem& frame = *layout.AddItem(ItemKind::Frame, 0, "frame");
    CPageLayoutItem& edit = *layout.AddItem(ItemKind::EditBox, 0, "edit");
    frame.SetRect({100, 100, 200, 100});
    edit.SetRect({10, 10, 100, 30});
    edit.parentItem = &frame;
    edit.GetParams()->notifyTarget = &owner;
    edit.SetText("FM");
    layout.PlaceAll(true);
    EXPECT_EQ(edit.GetTextString(), "FM");
    EXPECT_EQ(edit.GetPushButton(), nullptr);

    COnlineHelpContent help;
    owner.notifications.clear();
    manager.GetTopWindows().SendToAll({GM_HELPQUERY, PackPoint({120, 120}), &help});
    ASSERT_THAT(owner.notifications, testing::SizeIs(1));
    EXPECT_EQ(owner.notifications[0].sender->layoutItem, &edit);
}

}  // namespace
}  // namespace nfgui
