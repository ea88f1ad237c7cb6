#include "nfguilib/physical/frame/Housekeeping.h"

#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"
#include "nfguilib/physical/input/OpenMenu.h"

namespace nfgui {
namespace {

constexpr int kTickMs = 50;

}  // namespace

void CHousekeeping::OnOpened() {
    const CPhysicalWindowParams& params = core_.params;
    if (params.autoCloseDelayMs != 0) SetAutoClose(params.autoCloseDelayMs);
    if (params.cursorHideDelayMs != 0 || params.dockable || params.closeOnOutsideClick ||
        params.saveStatePeriodically || params.topmostLevel == TopmostLevel::KeptOnTop) {
        Start();
    }
}

void CHousekeeping::Start() {
    if (!isRunning_) isRunning_ = core_.SetTimer(CWindowCore::TIMER_HOUSEKEEPING, kTickMs);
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
    Start();
}

void CHousekeeping::CancelAutoClose() {
    core_.params.autoCloseDelayMs = 0;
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
