#pragma once

#include <optional>

#include "desktop/Desktop.h"
#include "nfguilib/messages/WindowCodes.h"

// Rectangles and the monitors that they lie on.
namespace nfgui {

using platform::Monitor;

// Sides of a window that lie on the edges of its monitor, in the bits that skins take.
enum MonitorEdge : unsigned { kOnLeftEdge = 1, kOnTopEdge = 2, kOnRightEdge = 4, kOnBottomEdge = 8 };

// Sides of a rectangle that reach beyond its monitor.
struct OffMonitorEdges {
    bool left = false;
    bool right = false;
    bool top = false;
    bool bottom = false;
    bool noMonitor = false;

    bool Any() const { return left || right || top || bottom || noMonitor; }
    bool operator==(const OffMonitorEdges&) const = default;
};

struct DockChoice {
    platform::ScreenEdge edge = platform::ScreenEdge::None;
    bool isFar = false;  // too far away to be offered

    bool operator==(const DockChoice&) const = default;
};

// Of the nearest monitor; none when there is no monitor at all.
std::optional<Monitor> GetMonitorRects(const Rect& rect);
std::optional<Monitor> GetMonitorRects(Point point);

// The monitor, or its work area, that these PlacementFlags choose for a rectangle.
std::optional<Rect> GetPlacementArea(const Rect& rect, unsigned placementFlags);
// For a new window of this size: in the middle of the cursor's monitor, and no larger than its work area.
Rect GetCentredRect(Size wanted);

OffMonitorEdges GetOffMonitorEdges(const Rect& rect, unsigned placementFlags);
OffMonitorEdges GetEdgesOutside(const Rect& rect, std::optional<Rect> area);
unsigned GetEdgesOn(const Rect& rect, const Rect& monitor);  // MonitorEdge bits

// Pulls sides that are closer than the distance onto those of the work area: by moving the rectangle, or by moving
// only the sides that are being dragged.
Point SnapToWorkArea(const Rect& rect, const Rect& workArea, int distance);
Rect SnapSizingRect(const Rect& rect, SizingBorder border, const Rect& workArea);

// Upright windows prefer the sides, flat ones top and bottom.
DockChoice ChooseDockEdge(const Rect& rect, const Rect& workArea);

// The sides that a drag on that part of the border moves, as MonitorEdge bits.
unsigned SidesOf(SizingBorder border);

}  // namespace nfgui
