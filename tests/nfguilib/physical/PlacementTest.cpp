#include "nfguilib/physical/WindowBench.h"

using namespace nfgui;
using testing::ElementsAre;

namespace {

class Placement : public CWindowBench {
protected:
    Placement() { UseTwoMonitors(); }
    Rect GetWorkArea() { return desktop.GetMonitors()[0].workArea; }
};

TEST_F(Placement, KnowsItsBorder) {
    using enum SizingBorder;
    Open({.rect = {300, 300, 200, 100}, .dockable = true});
    const std::pair<Point, SizingBorder> cases[] = {
        {{2, 2}, TopLeft},   {{100, 2}, Top},       {{190, 9}, TopRight}, {{195, 50}, Right}, {{195, 95}, BottomRight},
        {{100, 97}, Bottom}, {{2, 95}, BottomLeft}, {{2, 50}, Left},      {{5, 50}, None},
    };
    for (const auto& [point, border] : cases)
        EXPECT_EQ(window.HitTestBorder(point), border) << point.x << ", " << point.y;
    window.Dock(ScreenEdge::Left);
    EXPECT_EQ(window.HitTestBorder({269, 0}), Right);
    EXPECT_EQ(window.HitTestBorder({0, 0}), None);
    window.Undock();
    window.Maximize();
    EXPECT_EQ(window.HitTestBorder({0, 0}), None);
}

TEST_F(Placement, OpensWhereItIsAskedTo) {
    desktop.MoveMouse({1500, 100});
    const Rect low = {1200, 700, 200, 100};
    const std::pair<CPhysicalWindowParams, Point> cases[] = {
        {{.rect = low}, {1200, 700}},
        {{.rect = low, .centreOnCursorMonitor = true}, {1692, 334}},
        {{.rect = low, .centreRect = Rect{0, 0, 401, 300}}, {100, 100}},
        {{.rect = low, .placementFlags = kPlaceOnMonitor}, {1280, 668}},
        {{.rect = low, .placementFlags = kPlaceOnCornerMonitor | kPlaceInWorkArea}, {1080, 670}},
        {{.rect = low, .placementFlags = kPlaceOnCornerMonitor, .insets = {0, 0, 4, 0}}, {1084, 700}},
        {{.rect = low, .placementFlags = kPlaceOnCursorMonitor | kPlaceKeepVertical}, {1280, 700}},
        {{.rect = low, .placementRect = {0, 0, 500, 500}}, {300, 400}},
    };
    for (const auto& [params, expected] : cases) {
        Open(params);
        EXPECT_EQ(Shown(window).GetRect(), Rect::At(expected, low.GetSize()));
        window.Destroy();
    }
}

TEST_F(Placement, IsDraggedByItsCaptionAndSnaps) {
    Open();
    window.SetCaptionRect(Rect{0, 0, 400, 30});
    Drag({50, 100}, {0, 100});
    EXPECT_EQ(window.GetWindowRect(), kWindowRect);
    owner.messages.clear();
    Drag({50, 10}, {-38, 10}, 1);
    EXPECT_EQ(window.GetWindowRect().x, 12);
    EXPECT_THAT(owner.TakeCodes({GM_ENTERSIZEMOVE, GM_MOVE, GM_EXITSIZEMOVE}),
                ElementsAre(GM_ENTERSIZEMOVE, GM_MOVE, GM_EXITSIZEMOVE));
    Drag({50, 10}, {43, 425});
    EXPECT_EQ(window.GetWindowRect().Origin(), (Point{0, 470}));
    Drag({50, 10}, {1335, -300});  // onto the other monitor, and to its edge
    EXPECT_EQ(window.GetWindowRect().Origin(), (Point{1280, 160}));
    window.SetPositionLocked(true);
    Drag({50, 10}, {150, 10});
    EXPECT_EQ(window.GetWindowRect().x, 1280);

    EXPECT_EQ(SnapToWorkArea({7, 300, 1270, 100}, kFirstWork, 10), (Point{10, 300}));  // to the nearer of two
}

TEST_F(Placement, IsSizedByItsBorderWithinTheOwnersLimits) {
    Open({.borderSizing = true});
    owner.onMessage = [](const WindowMessage& message) {
        if (message.code != GM_SIZING) return false;
        CGuiUtil::LimitSizingRect(*message.data.As<Rect>(), static_cast<SizingBorder>(message.value), {200, 200},
                                  {999, 999});
        return true;
    };
    MoveTo({0, 0});
    EXPECT_EQ(Shown(window).cursor.shape, CursorShape::SizeFalling);
    Drag({0, 0}, {-93, 250});
    EXPECT_EQ(Shown(window).GetRect(), (Rect{0, 150, 500, 200}));
    EXPECT_THAT(owner.TakeCodes({GM_LBUTTONDOWN, GM_LBUTTONUP, GM_ENTERSIZEMOVE, GM_EXITSIZEMOVE}),
                ElementsAre(GM_ENTERSIZEMOVE, GM_EXITSIZEMOVE));
}

TEST_F(Placement, ItsOwnBorderDragOnlyReports) {
    Open({.ownBorderDrag = true});
    Drag({399, 2}, {429, 52}, 1);
    EXPECT_EQ(std::ranges::find(owner.messages, GM_RESIZEDRAG, &WindowMessage::code)->value, 430 | 300 << 16);
    EXPECT_EQ(window.GetWindowRect(), kWindowRect);
}

TEST_F(Placement, MaximisesMinimisesAndComesBack) {
    Open();
    window.SetCaptionRect(Rect{0, 0, 400, 30});
    DoubleClick({50, 10});
    EXPECT_EQ(window.GetWindowRect(), kFirstWork);
    EXPECT_EQ(window.GetMonitorEdgeFlags(), kOnLeftEdge | kOnTopEdge | kOnRightEdge);
    desktop.SetMonitors({{kFirst, {40, 30, 1240, 770}}});
    EXPECT_EQ(window.GetWindowRect(), (Rect{40, 30, 1240, 770}));
    EXPECT_EQ(window.GetCornerMask(), 1u);

    window.Maximize(MaximiseMode::WholeMonitor);
    for (const bool byUser : {false, true}) {
        window.Minimize();
        EXPECT_FALSE(window.IsMaximized());
        byUser ? Shown(window).RestoreFromOutside() : window.Restore();
        EXPECT_TRUE(window.IsMaximized() && !window.IsMinimized());
        EXPECT_EQ(window.GetWindowRect(), kFirst);
    }
    window.Restore();
    EXPECT_EQ(window.GetWindowRect(), kWindowRect);

    window.SetRect(GetWorkArea());
    owner.messages.clear();
    window.Maximize();  // same size, other frame
    window.Restore();
    EXPECT_THAT(owner.TakeCodes(), ElementsAre(GM_SIZE, GM_SIZE));
}

TEST_F(Placement, IsBroughtBackIntoTheWorkAreaUnlessItIsMaximised) {
    UseTwoMonitors();
    Open({.rect = {-50, 600, 400, 300}, .borderSizing = true});
    window.PlaceInWorkArea();
    EXPECT_EQ(window.GetWindowRect(), (Rect{0, 470, 400, 300}));
    EXPECT_TRUE(window.HasSizingBorder());

    window.Maximize(MaximiseMode::WholeMonitor);
    window.PlaceInWorkArea();
    EXPECT_EQ(window.GetWindowRect(), kFirst);
    EXPECT_FALSE(window.HasSizingBorder());
}

TEST_F(Placement, ComesToTheCursorUntilTheNextClick) {
    Open();
    desktop.MoveMouse({700, 400});
    window.BringHere();
    desktop.MoveMouse({200, 400});  // out of the window at once
    EXPECT_TRUE(Shown(window).isTopmost);
    desktop.PressMouse();
    desktop.ReleaseMouse();
    desktop.MoveMouse({220, 400});
    EXPECT_EQ(window.GetWindowRect().Centre(), (Point{200, 400}));
    EXPECT_FALSE(Shown(window).isTopmost);
    EXPECT_THAT(owner.TakeCodes({GM_LBUTTONDOWN, GM_LBUTTONUP}), ElementsAre());
}

TEST_F(Placement, ChoosesTheDockEdgeThatSuitsItsShape) {
    const std::pair<Rect, DockChoice> cases[] = {
        {{60, 100, 100, 500}, {ScreenEdge::Left}},    {{140, 100, 100, 500}, {ScreenEdge::Left, true}},
        {{60, 100, 500, 100}, {ScreenEdge::Top}},     {{1170, 100, 100, 500}, {ScreenEdge::Right}},
        {{400, 660, 500, 100}, {ScreenEdge::Bottom}},
    };
    Open({.dockable = true});
    for (const auto& [rect, choice] : cases) EXPECT_EQ(window.NearestDockEdge(rect), choice) << rect.x;
}

TEST_F(Placement, DocksIsSizedThereAndIsTornOff) {
    Open({.moveFromAnywhere = true, .borderSizing = true, .dockable = true});
    ASSERT_TRUE(window.Dock(ScreenEdge::Right));
    window.SetRect(kWindowRect);
    desktop.RunPending();
    EXPECT_EQ(window.GetWindowRect(), (Rect{1010, 0, 270, 770}));
    EXPECT_EQ(GetWorkArea().width, 1010);
    EXPECT_TRUE(Shown(window).isTopmost && !Shown(window).hasTaskbarButton);

    Drag({1, 300}, {-29, 300});
    EXPECT_EQ(window.GetWindowRect(), (Rect{980, 0, 300, 770}));
    EXPECT_EQ(GetWorkArea().width, 980);
    desktop.SetMonitors({{kFirst, {0, 20, 1280, 780}}});
    EXPECT_EQ(window.GetWindowRect(), (Rect{980, 20, 300, 780}));

    desktop.SwitchToOtherProgram({kFirst});
    Advance(500);
    EXPECT_FALSE(Shown(window).isTopmost);

    Shown(window).Minimise();  // the user visits another workspace
    Shown(window).RestoreFromOutside();
    Drag({100, 300}, {50, 300});
    EXPECT_EQ(window.GetDockEdge(), ScreenEdge::Right);
    Drag({100, 300}, {-300, 300});
    EXPECT_EQ(window.GetWindowRect(), (Rect{480, 170, 400, 300}));
    EXPECT_EQ(GetWorkArea().width, 1280);
    EXPECT_TRUE(Shown(window).hasTaskbarButton);
}

}  // namespace
