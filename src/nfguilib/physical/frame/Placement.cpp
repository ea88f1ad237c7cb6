#include "nfguilib/physical/frame/Placement.h"

#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"

namespace nfgui {
namespace {

constexpr int kSnapDesignPixels = 10;

}  // namespace

void CPlacement::SetRect(Rect rect) {
    if (!core_.params.placementRect.IsEmpty()) CGuiUtil::FitRect(rect, core_.params.placementRect);
    Place(rect);
}

void CPlacement::MoveTo(Point position) {
    Rect rect = Rect::At(position, core_.params.rect.GetSize());
    if (core_.params.snap && !core_.IsPopup() && !core_.IsChild()) {
        if (const std::optional<Monitor> monitor = GetMonitorRects(rect)) {
            rect = Rect::At(SnapToWorkArea(rect, monitor->workArea, CDPI::Scaled(kSnapDesignPixels)), rect.GetSize());
        }
    }
    Place(rect);
}

void CPlacement::Place(Rect rect, bool isNewState) {
    if (!core_.IsOpen()) return;
    if (core_.docking.IsDocked() && !core_.borderDrag.IsActive()) {
        rect = core_.docking.GetRect();
    } else if (isLocked) {
        rect = Rect::At(core_.params.rect.Origin(), rect.GetSize());
    }
    if (rect.IsEmpty()) return;
    core_.Native().SetRect(rect);
    Report(isNewState);
}

void CPlacement::Report(bool isNewState) {
    Rect rect = core_.Native().GetRect();
    const Rect before = std::exchange(core_.params.rect, rect);
    const bool isResized = rect.GetSize() != before.GetSize();
    if (IsNormal()) restoreRect_ = rect;
    if (rect != before) core_.stateKeeper.SetDirty();
    if (isResized) {
        if (core_.params.verbose) DebugPrintf("WM_SIZE %i, %i\n", rect.width, rect.height);
        core_.SetBackBufferSize(rect.GetSize());
    }
    if (rect.Origin() != before.Origin()) {
        for (const CWindowCore::Pointer& owned : core_.GetOwned()) {
            if (owned->IsChild()) owned->placement.Place(owned->params.rect.Moved(rect.Origin() - before.Origin()));
        }
        core_.Notify(GM_MOVE);
    }
    if (isResized || isNewState) {
        rect = core_.params.rect;  // a handler may have placed the window again
        core_.Notify(GM_SIZE, 0, &rect);
        core_.Invalidate();
    }
}

void CPlacement::FitToMonitor(unsigned placementFlags) {
    const CPhysicalWindowParams& params = core_.params;
    const bool hasOwnArea = !params.placementRect.IsEmpty();
    if (!IsNormal() || (placementFlags == 0 && !hasOwnArea)) return;
    Rect inner = params.rect.Shrunk(params.insets);
    const std::optional<Rect> area = hasOwnArea ? params.placementRect : GetPlacementArea(inner, placementFlags);
    if (!area) return;
    CGuiUtil::FitRect(inner, *area, !(placementFlags & kPlaceKeepHorizontal), !(placementFlags & kPlaceKeepVertical));
    Place(Rect::At(inner.Grown(params.insets).Origin(), params.rect.GetSize()));
}

void CPlacement::BringHere() {
    const Size size = core_.params.rect.GetSize();
    MoveTo(GetCursorPos() - Point{size.width / 2, size.height / 2});
    core_.Native().Activate();
    isTopmostUntilRelease_ = true;
    ApplyTopmost();
    core_.Native().Raise();
    core_.easyMove.Begin();
}

void CPlacement::Maximize(MaximiseMode mode, std::optional<Rect> restoreRect) {
    if (!core_.IsOpen()) return;
    if (mode == MaximiseMode::None || isLocked || !core_.params.maximisable || core_.docking.IsDocked()) return;
    if (IsNormal()) restoreRect_ = restoreRect.value_or(core_.params.rect);
    const std::optional<Monitor> monitor = GetMonitorRects(restoreRect_);
    if (!monitor) return;
    mode_ = mode;
    isMonitorChangePending_ = false;
    if (core_.Native().IsMinimised()) core_.Native().Show(true);  // first, since the frame is drawn for what it is now
    TellListener();
    Place(mode == MaximiseMode::WholeMonitor ? monitor->area : monitor->workArea, true);
}

void CPlacement::ReapplyMaximize() {
    if (!core_.Native().IsMinimised()) Maximize(mode_);
}

void CPlacement::Minimize() {
    if (!core_.params.minimisable || core_.docking.IsDocked()) return;
    core_.Native().Minimise();
    core_.stateKeeper.SetDirty();
}

void CPlacement::Restore() {
    if (core_.docking.IsDocked()) return core_.docking.Undock();
    if (core_.Native().IsMinimised() && IsMaximised()) return Maximize(mode_);
    mode_ = MaximiseMode::None;
    Place(restoreRect_, true);
    if (core_.Native().IsMinimised()) core_.Native().Show(true);
    TellListener();
}

bool CPlacement::IsNormal() const {
    return !IsMaximised() && !core_.Native().IsMinimised() && !core_.docking.IsDocked();
}

unsigned CPlacement::GetMonitorEdges() const {
    if (!IsMaximised() && !core_.docking.IsDocked()) return 0;
    const std::optional<Monitor> monitor = GetMonitorRects(core_.params.rect);
    return monitor ? GetEdgesOn(core_.params.rect, monitor->area) : 0;
}

unsigned CPlacement::GetCornerMask() const {
    if (!IsMaximised() && !core_.docking.IsDocked()) return 0;
    const unsigned edges = GetMonitorEdges();
    unsigned mask = 0, cornerBit = 1;
    for (const unsigned row : {kOnTopEdge, kOnBottomEdge}) {
        for (const unsigned column : {kOnLeftEdge, kOnRightEdge}) {
            if (!(edges & (row | column))) mask |= cornerBit;
            cornerBit <<= 1;
        }
    }
    return mask;
}

void CPlacement::SetTopmostLevel(TopmostLevel level) {
    core_.params.topmostLevel = level;
    ApplyTopmost();
    core_.housekeeping.Update();
}

void CPlacement::ApplyTopmost() {
    const CDocking& docking = core_.docking;
    core_.Native().SetTopmost(docking.IsDocked()
                                  ? core_.params.topmostWhenDocked && !docking.IsCovered()
                                  : core_.params.topmostLevel != TopmostLevel::Normal || isTopmostUntilRelease_);
}

void CPlacement::SetTaskbarButton(bool on) {
    const bool before = HasTaskbarButton();
    isTaskbarButtonOn_ = on;
    if (HasTaskbarButton() == before) return;
    DebugPrintf(before ? "hiding taskbar button\n" : "showing taskbar button\n");
    core_.Native().SetTaskbarButton(!before);
}

void CPlacement::SetTaskbarButtonSaved(bool on) {
    wantsTaskbarButton_ = on;
    SetTaskbarButton(on && !core_.docking.IsDocked());
    core_.stateKeeper.SetDirty();
    core_.Native().Raise();
}

bool CPlacement::HasTaskbarButton() const {
    const CPhysicalWindowParams& params = core_.params;
    return params.taskbarButton && !core_.IsChild() && (isTaskbarButtonOn_ || params.alwaysTaskbarButton);
}

void CPlacement::OnOpened() {
    restoreRect_ = core_.params.rect;
}

void CPlacement::OnShown() {
    if (std::exchange(isMonitorChangePending_, false)) ReapplyMaximize();
}

void CPlacement::OnLeftButtonUp() {
    if (std::exchange(isTopmostUntilRelease_, false)) ApplyTopmost();
}

// Taken as it comes: asking again for what the window manager has refused would never end.
void CPlacement::OnPlacedFromOutside() {
    Report(false);
}

void CPlacement::OnRestoredFromOutside() {
    core_.stateKeeper.SetDirty();
    if (IsMaximised()) return ReapplyMaximize();
    // Window managers also minimise what is on another workspace, docked or not.
    if (!core_.docking.IsDocked()) Restore();
}

void CPlacement::OnMonitorsChanged() {
    if (core_.docking.IsDocked()) {
        if (!core_.borderDrag.IsActive()) core_.docking.Redock();
    } else if (core_.Native().IsShown()) {
        ReapplyMaximize();
    } else {
        isMonitorChangePending_ = true;
    }
}

void CPlacement::TellListener() {
    if (listener && core_.IsOpen()) listener->Send({GM_REDRAW, 0, {}, core_.GetWindow(), kFromPhysicalWindow});
}

}  // namespace nfgui
