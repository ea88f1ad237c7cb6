#include "nfguilib/physical/frame/Housekeeping.h"

#include <utility>

#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"
#include "nfguilib/physical/input/OpenMenu.h"

namespace nfgui {
namespace {

constexpr int kTickMs = 50;
constexpr int kSlowTickMs = 500;  // enough for saving, docking and long delays; each wake-up costs an idle window

}  // namespace

void CHousekeeping::OnOpened() {
    SetAutoClose(core_.params.autoCloseDelayMs);
    Update();
}

void CHousekeeping::Update() {
    const CPhysicalWindowParams& params = core_.params;
    const bool hidesCursor = params.cursorHideDelayMs > 0;
    const bool isWatchful = (hidesCursor && params.cursorHideDelayMs <= 2 * kSlowTickMs) ||
                            params.closeOnOutsideClick || params.autoCloseDelayMs != 0 ||
                            params.topmostLevel == TopmostLevel::KeptOnTop;
    if (isWatchful || hidesCursor || params.dockable || params.saveStatePeriodically) {
        core_.SetTimer(CWindowCore::TIMER_HOUSEKEEPING, isWatchful ? kTickMs : kSlowTickMs);
    } else {
        core_.KillTimer(CWindowCore::TIMER_HOUSEKEEPING);
    }
}

void CHousekeeping::OnTick() {
    const CPhysicalWindowParams& params = core_.params;
    core_.cursor.HideWhenIdle();
    core_.stateKeeper.SaveWhenSettled();
    core_.docking.CheckCover();
    if (params.topmostLevel == TopmostLevel::KeptOnTop) KeepOnTop();

    const bool isClickedOutside = params.closeOnOutsideClick && GetMouseButtons() != 0 && !core_.input.IsCursorInside();
    const bool isOverdue = params.autoCloseDelayMs != 0 && static_cast<int32_t>(platform::TickCount() - closeTick_) > 0;
    if (isClickedOutside || isOverdue) core_.Close();
}

void CHousekeeping::SetAutoClose(uint32_t delayMs) {
    closeTick_ = platform::TickCount() + delayMs;
}

void CHousekeeping::CancelAutoClose() {
    if (std::exchange(core_.params.autoCloseDelayMs, 0) != 0) Update();
    if (const CWindowCore::Pointer parent = core_.GetParent()) parent->housekeeping.CancelAutoClose();
}

// Above everything but menus and the topmost window that the user is working in.
void CHousekeeping::KeepOnTop() {
    platform::CDesktopWindow& window = core_.Native();
    if (!window.IsShown() || window.IsMinimised() || window.GetCoverage() == platform::Coverage::Clear) return;
    const auto foreground = Desktop().GetForegroundWindow();
    const bool yields = OpenMenu::IsOpen() || (foreground && foreground->isTopmost && !window.IsActive());
    if (!yields) window.Raise();
}

}  // namespace nfgui
