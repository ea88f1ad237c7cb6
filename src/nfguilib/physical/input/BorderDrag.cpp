#include "nfguilib/physical/input/BorderDrag.h"

#include <algorithm>
#include <array>
#include <utility>

#include "nfguilib/physical/WindowCore.h"

namespace nfgui {
namespace {

using enum SizingBorder;

constexpr int kMaxSidePixels = 0x7FFF;  // what a packed position holds

std::optional<CursorShape> CursorOf(SizingBorder border) {
    using enum CursorShape;
    constexpr std::array kClockwise = {SizeFalling, SizeDown, SizeRising, SizeAcross};
    if (border == None) return {};
    return kClockwise[(static_cast<size_t>(border) - 1) % kClockwise.size()];
}

Rect Dragged(const Rect& rect, SizingBorder border, Point way) {
    const unsigned sides = SidesOf(border);
    return rect.Grown({sides & kOnLeftEdge ? -way.x : 0, sides & kOnTopEdge ? -way.y : 0,
                       sides & kOnRightEdge ? way.x : 0, sides & kOnBottomEdge ? way.y : 0});
}

}  // namespace

SizingBorder CBorderDrag::HitTest(Point inWindow) const {
    if (core_.placement.IsMaximised()) return None;
    const CPhysicalWindowParams& params = core_.params;
    const auto sidesWithin = [&](int depth) {
        return (inWindow.x < depth ? kOnLeftEdge : 0u) | (inWindow.y < depth ? kOnTopEdge : 0u) |
               (inWindow.x >= params.rect.width - depth ? kOnRightEdge : 0u) |
               (inWindow.y >= params.rect.height - depth ? kOnBottomEdge : 0u);
    };
    const auto hits = [&](SizingBorder border, int depth) {
        return (sidesWithin(depth) & SidesOf(border)) == SidesOf(border);
    };

    const ScreenEdge dockEdge = core_.docking.GetEdge();
    if (params.gripOnly)
        return dockEdge == ScreenEdge::None && hits(BottomRight, params.cornerSize) ? BottomRight : None;
    if (dockEdge != ScreenEdge::None) {
        constexpr std::array kFreeSides = {None, Right, Bottom, Left, Top};  // by ScreenEdge
        const SizingBorder side = kFreeSides[static_cast<size_t>(dockEdge)];
        return hits(side, params.borderSize) ? side : None;
    }
    for (const SizingBorder corner : {TopLeft, TopRight, BottomRight, BottomLeft}) {
        if (hits(corner, params.cornerSize)) return corner;
    }
    for (const SizingBorder side : {Top, Right, Bottom, Left}) {
        if (hits(side, params.borderSize)) return side;
    }
    return None;
}

bool CBorderDrag::Begin(Point point) {
    const SizingBorder border = FindDraggable(point);
    if (border == None) return false;
    border_ = border;
    sizesByItself_ = SizesByItself();
    startPoint_ = point;
    startRect_ = core_.params.rect;
    core_.Native().SetCapture(true);
    core_.cursor.SetSizing(CursorOf(border_));
    if (sizesByItself_) core_.Notify(GM_ENTERSIZEMOVE);
    return true;
}

bool CBorderDrag::Move(Point point) {
    if (!IsActive()) {
        core_.cursor.SetSizing(CursorOf(FindDraggable(point)));
        return false;
    }
    const Rect wanted = Dragged(startRect_, border_, point - startPoint_);
    if (sizesByItself_) {
        SizeTo(wanted);
    } else {
        core_.Notify(GM_RESIZEDRAG, PackPoint({std::clamp(wanted.width, 0, kMaxSidePixels),
                                               std::clamp(wanted.height, 0, kMaxSidePixels)}));
    }
    return true;
}

bool CBorderDrag::End() {
    if (std::exchange(border_, None) == None) return false;
    core_.Native().SetCapture(false);
    core_.cursor.SetSizing({});
    if (!sizesByItself_) return true;
    core_.Notify(GM_EXITSIZEMOVE);
    if (core_.docking.IsDocked()) core_.docking.Redock();
    return true;
}

SizingBorder CBorderDrag::FindDraggable(Point point) const {
    const Rect& rect = core_.params.rect;
    // While a control or the window itself is dragged, the pointer may well cross the border.
    if (core_.input.IsBlocked() || core_.Native().HasCapture() || !rect.Contains(point)) return None;
    const SizingBorder border = HitTest(point - rect.Origin());
    if (SizesByItself()) return border;
    if (!core_.params.ownBorderDrag) return None;
    // The window's top left corner stays where it is.
    constexpr std::array kOwnDragBorders = {None, None, None, Right, Right, BottomRight, Bottom, Bottom, None};
    return kOwnDragBorders[static_cast<size_t>(border)];
}

bool CBorderDrag::SizesByItself() const {
    return core_.params.borderSizing && !core_.placement.isLocked;
}

void CBorderDrag::SizeTo(Rect wanted) {
    const SizingBorder border = border_;
    CDocking& docking = core_.docking;
    // So large at least that its corners can still be grabbed.
    const int least = std::max(3 * core_.params.cornerSize, 1);
    CGuiUtil::LimitSizingRect(wanted, border, {least, least}, {kMaxSidePixels, kMaxSidePixels});
    if (docking.IsDocked()) {
        docking.LimitSizing(wanted, border);
    } else if (const auto monitor = core_.params.snap ? GetMonitorRects(core_.params.rect) : std::nullopt) {
        wanted = SnapSizingRect(wanted, border, monitor->workArea);
    }
    core_.Notify(GM_SIZING, static_cast<intptr_t>(border), &wanted);
    if (docking.IsDocked()) docking.KeepThickness(wanted);
    core_.placement.Place(wanted);
}

}  // namespace nfgui
