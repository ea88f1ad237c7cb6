#pragma once

#include <optional>

#include "nfguilib/messages/WindowMessage.h"
#include "nfguilib/physical/PhysicalWindowParams.h"

namespace nfgui {

class CWindowCore;

// Where a window stands: its rectangle, maximising and minimising, stacking and the taskbar button. To the window
// manager a maximised window is an ordinary one that happens to be large.
class CPlacement {
public:
    explicit CPlacement(CWindowCore& core) : core_(core) {}

    void SetRect(Rect rect);
    void MoveTo(Point position);
    // Every change of the rectangle ends here: it is set, and GM_MOVE and GM_SIZE are sent for what has changed. A
    // window that changes between states is told its size in any case, since its frame looks different.
    void Place(Rect rect, bool isNewState = false);
    void FitToMonitor(unsigned placementFlags);
    void BringHere();

    void Maximize(MaximiseMode mode, std::optional<Rect> restoreRect = {});
    void ReapplyMaximize();
    void Minimize();
    void Restore();

    // How the window is maximised, or will be as soon as it opens or is no longer minimised.
    MaximiseMode GetMode() const { return mode_; }
    void SetMode(MaximiseMode mode) { mode_ = mode; }  // places nothing: for a window that nobody sees yet
    bool IsMaximised() const { return mode_ != MaximiseMode::None; }
    bool IsNormal() const;  // neither maximised, minimised nor docked
    Rect GetRestoreRect() const { return restoreRect_; }
    void SetRestoreRect(const Rect& rect) { restoreRect_ = rect; }
    unsigned GetMonitorEdges() const;
    unsigned GetCornerMask() const;

    void SetTopmostLevel(TopmostLevel level);
    void ApplyTopmost();
    void SetTaskbarButton(bool on);
    void SetTaskbarButtonSaved(bool on);
    bool HasTaskbarButton() const;
    bool IsTaskbarButtonWanted() const { return wantsTaskbarButton_; }

    void OnOpened();
    void OnShown();
    void OnLeftButtonUp();
    void OnPlacedFromOutside();
    void OnRestoredFromOutside();
    void OnMonitorsChanged();

    Watched<CWindowMessageCallback> listener;
    bool isLocked = false;

private:
    void Report(bool isNewState);
    void TellListener();

    CWindowCore& core_;
    MaximiseMode mode_ = MaximiseMode::None;
    Rect restoreRect_;
    bool isMonitorChangePending_ = false;
    bool isTopmostUntilRelease_ = false;
    bool isTaskbarButtonOn_ = true;
    bool wantsTaskbarButton_ = true;
};

}  // namespace nfgui
