#include "nfguilib/physical/Monitors.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/PhysicalWindowParams.h"

namespace nfgui {
namespace {

constexpr int kSizingSnapPixels = 10;
constexpr int kDockReachPixels = 130;
constexpr int kCrosswiseDockPenaltyPixels = 50;

// The shorter of the ways to the two edges, if it is short enough.
int SnapStep(int toNearEdge, int toFarEdge, int distance) {
    const int step = std::abs(toFarEdge) < std::abs(toNearEdge) ? toFarEdge : toNearEdge;
    return std::abs(step) < distance ? step : 0;
}

}  // namespace

std::optional<Monitor> GetMonitorRects(const Rect& rect) {
    return Desktop().GetNearestMonitor(rect);
}

std::optional<Monitor> GetMonitorRects(Point point) {
    return Desktop().GetNearestMonitor(point);
}

std::optional<Rect> GetPlacementArea(const Rect& rect, unsigned placementFlags) {
    const std::optional<Monitor> monitor = placementFlags & kPlaceOnCursorMonitor   ? GetMonitorRects(GetCursorPos())
                                           : placementFlags & kPlaceOnCornerMonitor ? GetMonitorRects(rect.Origin())
                                                                                    : GetMonitorRects(rect);
    if (!monitor) return {};
    return placementFlags & kPlaceInWorkArea ? monitor->workArea : monitor->area;
}

Rect GetCentredRect(Size wanted) {
    const std::optional<Monitor> monitor = GetMonitorRects(GetCursorPos());
    if (!monitor) return Rect::Of(wanted);
    const Rect& area = monitor->workArea;
    const Size size = {std::min(wanted.width, area.width), std::min(wanted.height, area.height)};
    return Rect::At(area.Centre() - Point{size.width / 2, size.height / 2}, size);
}

OffMonitorEdges GetOffMonitorEdges(const Rect& rect, unsigned placementFlags) {
    return GetEdgesOutside(rect, GetPlacementArea(rect, placementFlags));
}

OffMonitorEdges GetEdgesOutside(const Rect& rect, std::optional<Rect> area) {
    if (!area) return {.noMonitor = true};
    return {.left = (rect.x < area->x),
            .right = (rect.Right() > area->Right()),
            .top = (rect.y < area->y),
            .bottom = (rect.Bottom() > area->Bottom())};
}

unsigned GetEdgesOn(const Rect& rect, const Rect& monitor) {
    return (rect.x == monitor.x ? kOnLeftEdge : 0u) | (rect.y == monitor.y ? kOnTopEdge : 0u) |
           (rect.Right() == monitor.Right() ? kOnRightEdge : 0u) |
           (rect.Bottom() == monitor.Bottom() ? kOnBottomEdge : 0u);
}

Point SnapToWorkArea(const Rect& rect, const Rect& workArea, int distance) {
    return {rect.x + SnapStep(workArea.x - rect.x, workArea.Right() - rect.Right(), distance),
            rect.y + SnapStep(workArea.y - rect.y, workArea.Bottom() - rect.Bottom(), distance)};
}

Rect SnapSizingRect(const Rect& rect, SizingBorder border, const Rect& workArea) {
    const auto snap = [sides = SidesOf(border)](MonitorEdge side, int position, int edge) {
        return (sides & side) && std::abs(position - edge) < kSizingSnapPixels ? edge : position;
    };
    return Rect::FromEdges(snap(kOnLeftEdge, rect.x, workArea.x), snap(kOnTopEdge, rect.y, workArea.y),
                           snap(kOnRightEdge, rect.Right(), workArea.Right()),
                           snap(kOnBottomEdge, rect.Bottom(), workArea.Bottom()));
}

DockChoice ChooseDockEdge(const Rect& rect, const Rect& workArea) {
    const int sidePenalty = rect.width > rect.height ? kCrosswiseDockPenaltyPixels : 0;
    const int endPenalty = kCrosswiseDockPenaltyPixels - sidePenalty;
    using Candidate = std::pair<int, ScreenEdge>;
    // Of equally near edges the first wins.
    const auto [distance, edge] =
        std::ranges::min({Candidate{rect.x - workArea.x + sidePenalty, ScreenEdge::Left},
                          Candidate{workArea.Right() - rect.Right() + sidePenalty, ScreenEdge::Right},
                          Candidate{rect.y - workArea.y + endPenalty, ScreenEdge::Top},
                          Candidate{workArea.Bottom() - rect.Bottom() + endPenalty, ScreenEdge::Bottom}},
                         {}, &Candidate::first);
    return {edge, distance >= kDockReachPixels};
}

unsigned SidesOf(SizingBorder border) {
    // Clockwise from the top left corner, like SizingBorder.
    constexpr std::array<unsigned, 9> kSides = {0,
                                                kOnTopEdge | kOnLeftEdge,
                                                kOnTopEdge,
                                                kOnTopEdge | kOnRightEdge,
                                                kOnRightEdge,
                                                kOnBottomEdge | kOnRightEdge,
                                                kOnBottomEdge,
                                                kOnBottomEdge | kOnLeftEdge,
                                                kOnLeftEdge};
    return kSides[static_cast<size_t>(border)];
}

}  // namespace nfgui
