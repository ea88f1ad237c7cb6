#include "nfguilib/controls/SplitHandle.h"

#include <algorithm>
#include <utility>

#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

// Keeps a position that went through the ratio from coming back a pixel short.
constexpr double kRoundingSlack = 1e-6;

}  // namespace

void CSplitHandle::Create(const CSplitHandleParams& params, bool present) {
    if (IsCreated()) {
        Send({GM_SETRECT, 0, &params.rect});
    } else {
        params_ = params;
        CUiControlBase::Create({params, ControlKind::SplitHandle, Element::ThickSeparator});
        present = true;
    }
    if (Redraw() && present) Present();
}

bool CSplitHandle::Redraw() {
    if (!IsVisible()) return false;
    bitmap_ = GetDrawBitmap()->Cropped(Rect::At(GetDrawOffset(), GetSize()));
    const Rect grip = bitmap_.GetRect().Shrunk(params_.gripMargins);
    const int lineHeight = std::max(GetSkin().GetFrame(look_.elementId, grip.GetSize()).separatorHeight, 1);
    const int pitch = std::max(static_cast<int>((params_.lineSpacing + 1) * lineHeight), 1);
    const int count = grip.IsEmpty() ? 0 : (grip.height + pitch - lineHeight) / pitch;
    const int top = grip.y + (grip.height - (count - 1) * pitch - lineHeight) / 2;
    for (int line = 0; line < count; ++line) {
        GetSkin().DrawElement({.target = &bitmap_,
                               .rect = Rect{grip.x, top + line * pitch, grip.width, lineHeight},
                               .elementId = look_.elementId});
    }
    CopyToPhysical(bitmap_);
    return true;
}

void CSplitHandle::SetRange(int minimum, int maximum) {
    isRangeChanged_ |= minimum != minimum_ || maximum != maximum_;
    minimum_ = minimum;
    maximum_ = maximum;
}

bool CSplitHandle::TakeRangeChanged() {
    return std::exchange(isRangeChanged_, false);
}

void CSplitHandle::SetPosition(int position) {
    SetRatio(maximum_ > minimum_ ? static_cast<double>(position - minimum_) / (maximum_ - minimum_) : 1);
}

int CSplitHandle::GetPosition() const {
    return minimum_ + static_cast<int>((maximum_ - minimum_) * ratio_ + (maximum_ > minimum_ ? kRoundingSlack : 0));
}

void CSplitHandle::SetRatio(double ratio) {
    ratio_ = std::clamp(ratio, 0.0, 1.0);
}

bool CSplitHandle::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_LBUTTONDOWN:
        case GM_LBUTTONDBLCLK:
            BeginDrag();
            break;
        case GM_MOUSEMOVE:
            if (IsDragging()) Drag();
            break;
        case GM_LBUTTONUP:
        case GM_CAPTURELOST:
            if (!IsDragging()) break;
            SetCapture(false);
            Notify({CN_DRAGEND, GetPosition()});
            break;
        case GM_REDRAW:
            if (Redraw() && message.value) Present();
            break;
        default:
            break;
    }
    return false;
}

void CSplitHandle::BeginDrag() {
    SetCapture(true);
    cursorYAtPress_ = GetCursorPos().y;
    positionAtPress_ = GetPosition();
    lastNotified_ = positionAtPress_;
    Notify({CN_DRAGSTART, positionAtPress_});
}

void CSplitHandle::Drag() {
    SetPosition(positionAtPress_ + GetCursorPos().y - cursorYAtPress_);
    const int position = GetPosition();
    if (std::exchange(lastNotified_, position) != position) Notify({CN_DRAG, position});
}

}  // namespace nfgui
