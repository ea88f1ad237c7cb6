#include "nfguilib/physical/input/PointerInput.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"
#include "nfguilib/physical/input/OpenMenu.h"
#include "nfguilib/physical/input/PointerAPI.h"

namespace nfgui {
namespace {

using platform::kMousePointerId;
using Kind = platform::DesktopEvent::Kind;

constexpr uint32_t kBounceMs = 50;  // a second press this soon is a contact that bounces, not a double-click
// So far apart at least, two presses are two clicks. A finger never taps the same spot twice.
constexpr int kMouseReachPixels = 8;
constexpr int kFingerReachPixels = 30;

// With the first column and row outside.
bool Touches(const Rect& rect, Point point) {
    return rect.Grown({0, 0, 1, 1}).Contains(point);
}

}  // namespace

bool CPointerInput::OnPointerEvent(const Event& event) {
    if (BeginHandOff(event)) return true;
    core_.cursor.OnMouseInput();
    if (event.kind != Kind::PointerMove) core_.housekeeping.CancelAutoClose();
    if (event.kind == Kind::PointerDown) return IsEatenByMenu(event) || OnDown(event);
    if (event.kind == Kind::PointerUp) return OnUp(event);
    if (event.kind == Kind::Wheel) {
        OnMouseWheel(event);
    } else {
        OnMouseMove(event);
    }
    return true;
}

void CPointerInput::HandOffTo(std::shared_ptr<CWindowCore> target) {
    if (GetMouseButtons() != 0) handOffTarget_ = target;
}

bool CPointerInput::IsBlocked() const {
    return core_.params.mouseBlocked || blockCount > 0;
}

bool CPointerInput::IsCursorInside() const {
    return core_.IsOpen() && !core_.Native().IsMinimised() && Touches(core_.params.rect, GetCursorPos());
}

// The press ends here and begins anew in the target, to which the desktop sends the rest of it.
bool CPointerInput::BeginHandOff(const Event& event) {
    const CWindowCore::Pointer target = std::exchange(handOffTarget_, {}).lock();
    if (!target || !target->IsOpen() || event.kind == Kind::PointerDown) return false;
    target->Native().SetCapture(true);
    OnLButtonUp(event);
    target->input.OnDown(event);  // still outside the menu, so it must not close it
    target->input.OnPointerEvent(event);
    return true;
}

bool CPointerInput::IsEatenByMenu(const Event& event) {
    if (!OpenMenu::CloseIfOutside()) {
        OpenMenu::ConsumeEatenMouseUp(event.button);  // its release never came
        return false;
    }
    DebugPrintf("EatMouseUp %x\n", core_.Native().GetId());
    OpenMenu::EatNextMouseUp(event.button);
    firstClick_.reset();
    return true;
}

bool CPointerInput::OnDown(const Event& event) {
    FollowContact(event);
    const bool isDouble = CompletesDoubleClick(event);
    if (event.button == kLeftButton) return isDouble ? OnLButtonDblClk(event) : OnLButtonDown(event);
    Send(isDouble && !CPointerAPI::IsActive() ? GM_RBUTTONDBLCLK : GM_RBUTTONDOWN, event);
    if (IsInCaption(event)) core_.OpenWindowMenu();
    return false;
}

bool CPointerInput::OnUp(const Event& event) {
    if (OpenMenu::ConsumeEatenMouseUp(event.button)) return true;
    if (event.button == kLeftButton) return OnLButtonUp(event);
    Send(GM_RBUTTONUP, event);
    return false;
}

bool CPointerInput::OnLButtonDown(const Event& event) {
    if (core_.easyMove.IsDragging()) {
        // The click that sets the window down after BringHere. It must not press what lies under the cursor.
        core_.easyMove.End();
        core_.placement.OnLeftButtonUp();
        OpenMenu::EatNextMouseUp(event.button);
        return true;
    }
    if (IsBlocked() || core_.borderDrag.Begin(event.position) || Send(GM_LBUTTONDOWN, event, true)) return false;
    // The handler may have opened a modal box, and the button be up long since.
    const bool isGrip = IsInCaption(event) || core_.params.moveFromAnywhere;
    if (!core_.params.movable || !isGrip || !(GetMouseButtons() & kLeftButton)) return false;
    if (const CWindowCore::Pointer parent = core_.GetParent()) {
        parent->easyMove.Begin();
    } else if (core_.borderDrag.HitTest(InWindow(event)) == SizingBorder::None) {
        core_.easyMove.Begin();
    }
    return false;
}

bool CPointerInput::OnLButtonDblClk(const Event& event) {
    if (core_.borderDrag.Begin(event.position)) return false;
    if (!IsInCaption(event)) return Send(GM_LBUTTONDBLCLK, event, true);
    const SystemCommand command = core_.placement.IsMaximised() ? SystemCommand::Restore : SystemCommand::Maximise;
    core_.Post([command](CWindowCore& core) { core.RunSystemCommand(command); });
    return false;
}

bool CPointerInput::OnLButtonUp(const Event& event) {
    if (core_.borderDrag.End()) return true;
    core_.easyMove.End();
    core_.placement.OnLeftButtonUp();
    return Send(GM_LBUTTONUP, event);
}

void CPointerInput::OnMouseMove(const Event& event) {
    FollowContact(event);
    if (core_.borderDrag.Move(event.position)) return;
    if (core_.params.trackMouse) core_.tracking.Start();
    core_.easyMove.Move();
    core_.Notify(GM_MOUSEMOVE, PackPoint(InWindow(event)), &event.device);
}

void CPointerInput::OnMouseWheel(const Event& event) {
    if (IsBlocked()) return;
    const int linesPerNotch = std::max(Desktop().settings.wheelLines, 1);
    wheelRemainder_ += event.wheelDelta * linesPerNotch;
    const int lines = wheelRemainder_ / platform::kWheelNotch;
    if (lines == 0) return;
    wheelRemainder_ -= lines * platform::kWheelNotch;
    WheelRecord wheel = {InWindow(event), lines / linesPerNotch};
    core_.Notify(GM_MOUSEWHEEL, lines, &wheel);
}

bool CPointerInput::CompletesDoubleClick(const Event& event) {
    const Press now = {platform::TickCount(), event.position, event.button};
    const std::optional<Press> first = std::exchange(firstClick_, now);
    if (!first || first->button != now.button) return false;
    const uint32_t pauseMs = now.tick - first->tick;
    const Point way = now.position - first->position;
    if (pauseMs <= kBounceMs || pauseMs > Desktop().settings.doubleClickMs) return false;
    const int reachPixels = event.device == PointerType::Mouse ? kMouseReachPixels : kFingerReachPixels;
    if (std::max(std::abs(way.x), std::abs(way.y)) >= reachPixels) return false;
    firstClick_.reset();
    return true;
}

// All that asks where the cursor is then works for fingers too.
void CPointerInput::FollowContact(const Event& event) {
    if (event.pointerId != kMousePointerId) SetCursorPos(event.position);
}

bool CPointerInput::Send(WindowCode code, const Event& event, bool withDevice) {
    return !IsBlocked() && core_.Notify(code, PackPoint(InWindow(event)), withDevice ? &event.device : nullptr);
}

bool CPointerInput::IsInCaption(const Event& event) const {
    return captionRect && Touches(*captionRect, InWindow(event));
}

Point CPointerInput::InWindow(const Event& event) const {
    return event.position - core_.params.rect.Origin();
}

}  // namespace nfgui
