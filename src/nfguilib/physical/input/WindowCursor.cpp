#include "nfguilib/physical/input/WindowCursor.h"

#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"

namespace nfgui {

void CWindowCursor::SetUsual(const Cursor& cursor) {
    core_.params.cursor = cursor;
    Apply();
}

void CWindowCursor::SetOverride(std::optional<Cursor> cursor) {
    override_ = std::move(cursor);
    Apply();
}

void CWindowCursor::SetSizing(std::optional<CursorShape> shape) {
    sizing_ = shape;
    Apply();
}

void CWindowCursor::Show(bool show) {
    isHiddenByOwner_ = !show;
    Apply();
}

void CWindowCursor::SetHiding(int delayMs, bool keepWhilePressed) {
    core_.params.cursorHideDelayMs = delayMs;
    core_.params.keepCursorWhilePressed = keepWhilePressed;
    core_.housekeeping.Update();
    OnMouseInput();  // the new delay counts from now
}

void CWindowCursor::OnMouseInput() {
    lastInputTick_ = platform::TickCount();
    rest_.reset();
    Apply();
}

void CWindowCursor::HideWhenIdle() {
    const int delayMs = core_.params.cursorHideDelayMs;
    if (delayMs <= 0 || platform::TickCount() - lastInputTick_ <= static_cast<uint32_t>(delayMs)) return;
    if (!rest_ && !core_.Native().IsActive()) return;
    const Rest now = {GetCursorPos(), GetMouseButtons()};
    if (rest_) {
        if (*rest_ != now) OnMouseInput();  // input that went to another window
    } else if (core_.params.rect.Contains(now.position) && !(core_.params.keepCursorWhilePressed && now.buttons != 0)) {
        rest_ = now;
        Apply();
    }
}

void CWindowCursor::Apply() {
    if (isHiddenByOwner_ || rest_ || core_.params.cursorHideDelayMs < 0) {
        core_.Native().SetCursor({CursorShape::Hidden});
    } else {
        core_.Native().SetCursor(sizing_ ? Cursor{*sizing_} : override_.value_or(core_.params.cursor));
    }
}

}  // namespace nfgui
