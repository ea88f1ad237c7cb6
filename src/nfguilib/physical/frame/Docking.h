#pragma once

#include <optional>

#include "nfguilib/physical/Monitors.h"
#include "nfguilib/physical/PhysicalWindowParams.h"

namespace nfgui {

class CWindowCore;

// A window as a panel: it fills one edge of a monitor and takes that strip out of the work area.
class CDocking {
public:
    explicit CDocking(CWindowCore& core) : core_(core) {}

    bool Dock(ScreenEdge edge, std::optional<Rect> restoreRect);
    void Redock();
    void Undock();
    DockChoice ChooseEdge(const Rect& rect) const;

    bool IsDocked() const { return edge_ != ScreenEdge::None; }
    ScreenEdge GetEdge() const { return edge_; }
    Rect GetRect() const { return rect_; }

    // While its free side is dragged: before and after GM_SIZING.
    void LimitSizing(Rect& rect, SizingBorder border);
    void KeepThickness(const Rect& rect);

    // A docked window makes way for an active one that covers it whole, such as a film.
    void CheckCover();
    bool IsCovered() const { return isCovered_; }

private:
    Size AskSize(Size proposal, ScreenEdge edge);
    Rect WithoutOwnStrip(const Monitor& monitor) const;

    CWindowCore& core_;
    ScreenEdge edge_ = ScreenEdge::None;
    Rect rect_;
    bool isCovered_ = false;
};

}  // namespace nfgui
