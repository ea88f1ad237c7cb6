#include "nfguilib/physical/frame/Docking.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"

namespace nfgui {
namespace {

bool IsSide(ScreenEdge edge) {
    return edge == ScreenEdge::Left || edge == ScreenEdge::Right;
}

// Along one edge of the room that other panels leave.
Rect StripAt(ScreenEdge edge, const Rect& room, Size size) {
    const int width = IsSide(edge) ? std::clamp(size.width, 1, room.width) : room.width;
    const int height = IsSide(edge) ? room.height : std::clamp(size.height, 1, room.height);
    return {edge == ScreenEdge::Right ? room.Right() - width : room.x,
            edge == ScreenEdge::Bottom ? room.Bottom() - height : room.y, width, height};
}

}  // namespace

bool CDocking::Dock(ScreenEdge edge, std::optional<Rect> restoreRect) {
    CPlacement& placement = core_.placement;
    const Rect source = restoreRect.value_or(core_.params.rect);
    const std::optional<Monitor> monitor = GetMonitorRects(source);
    if (edge == ScreenEdge::None || !monitor || !core_.params.dockable || placement.IsMaximised()) return false;

    const Rect room = WithoutOwnStrip(*monitor);
    const Size thickness = core_.params.dockedSize;
    const Size proposal = IsSide(edge) ? Size{thickness.width, room.height} : Size{room.width, thickness.height};
    const Rect strip = StripAt(edge, room, AskSize(proposal, edge));
    if (!core_.IsOpen()) return false;
    if (!IsDocked()) placement.SetRestoreRect(source);
    const bool isNewEdge = std::exchange(edge_, edge) != edge;
    // Each reservation changes the work area, which makes every docked window dock again.
    if (std::exchange(rect_, strip) == strip && !isNewEdge) return true;

    placement.SetTaskbarButton(false);
    placement.ApplyTopmost();
    core_.Native().ReserveStrip(edge, strip);
    placement.Place(strip, isNewEdge);
    return true;
}

void CDocking::Redock() {
    if (IsDocked()) {
        Dock(edge_, rect_);
    } else {
        Dock(ChooseEdge(core_.params.rect).edge, {});
    }
}

void CDocking::Undock() {
    if (!IsDocked()) return;
    CPlacement& placement = core_.placement;
    edge_ = ScreenEdge::None;
    isCovered_ = false;
    core_.Native().ReserveStrip(ScreenEdge::None, {});
    placement.ApplyTopmost();
    core_.Native().Raise();
    placement.SetTaskbarButton(placement.IsTaskbarButtonWanted());
    placement.Place(placement.GetRestoreRect(), true);
}

DockChoice CDocking::ChooseEdge(const Rect& rect) const {
    if (!core_.params.dockable || core_.placement.IsMaximised() || core_.Native().IsMinimised()) return {};
    const std::optional<Monitor> monitor = GetMonitorRects(rect);
    return monitor ? ChooseDockEdge(rect, monitor->workArea) : DockChoice{};
}

void CDocking::LimitSizing(Rect& rect, SizingBorder border) {
    const Size size = AskSize(rect.GetSize(), edge_);
    CGuiUtil::LimitSizingRect(rect, border, size, size);
}

void CDocking::KeepThickness(const Rect& rect) {
    if (IsSide(edge_)) {
        core_.params.dockedSize.width = rect.width;
    } else {
        core_.params.dockedSize.height = rect.height;
    }
}

void CDocking::CheckCover() {
    if (!IsDocked()) return;
    const auto foreground = core_.Native().IsActive() ? std::nullopt : Desktop().GetForegroundWindow();
    const bool isCovered = foreground && foreground->rect != rect_ && foreground->rect.Contains(rect_);
    if (std::exchange(isCovered_, isCovered) == isCovered) return;
    DebugPrintf(isCovered ? "forcing notopmost\n" : "setting topmost to default\n");
    core_.placement.ApplyTopmost();
    if (isCovered) core_.Native().Lower();
}

Size CDocking::AskSize(Size proposal, ScreenEdge edge) {
    DockSizeRecord record = {proposal, IsSide(edge) ? DockSizeRecord::Axis::Width : DockSizeRecord::Axis::Height};
    core_.Notify(GM_DOCKSIZING, 0, &record);
    return record.size;
}

// The work area as it would be without this window. A panel that reaches further in than our strip still counts.
Rect CDocking::WithoutOwnStrip(const Monitor& monitor) const {
    const Rect& work = monitor.workArea;
    const Rect room = Rect::FromEdges(
        edge_ == ScreenEdge::Left && work.x <= rect_.Right() ? std::min(work.x, rect_.x) : work.x,
        edge_ == ScreenEdge::Top && work.y <= rect_.Bottom() ? std::min(work.y, rect_.y) : work.y,
        edge_ == ScreenEdge::Right && work.Right() >= rect_.x ? std::max(work.Right(), rect_.Right()) : work.Right(),
        edge_ == ScreenEdge::Bottom && work.Bottom() >= rect_.y ? std::max(work.Bottom(), rect_.Bottom())
                                                                : work.Bottom());
    const Rect onMonitor = room.Intersection(monitor.area);
    return onMonitor.IsEmpty() ? monitor.area : onMonitor;
}

}  // namespace nfgui
