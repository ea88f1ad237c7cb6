#include "nfmenuguilib/tree/NfMenuBase.h"

namespace nfgui {

void CNfMenuBase::RefreshChildren() {
    for (int index = 0; index < GetChildCount(); ++index) {
        if (CNfMenuBase* const child = GetChild(index)) child->Refresh();
    }
}

void CNfMenuBase::SetFocused(bool focused) {
    if (focused != isFocused_) OnFocusChanged(focused);
    isFocused_ = focused;
}

void CNfMenuBase::Refresh() {
    if (!isShown_ && line_) {
        isShown_ = true;
        OnShow();
    } else if (isShown_ && !line_) {
        isShown_ = isFocused_ = false;
        OnHide();
    }
    if (line_) Paint();
}

void CNfMenuBase::PaintLine(CNfMenuLineContent content) const {
    content.focused = isFocused_;
    if (line_) line_->SetContent(content);
}

void CNfMenuBase::Turn(int steps, bool geared) {
    OnTurn(geared ? gear_.Step(steps, GetGearRatio()) : steps);
}

void CNfMenuBase::AttachToParent(CNfMenuBase& parent) {
    if (parent_ || isShared_) return SetShared();
    parent_ = &parent;
}

void CNfMenuBase::SetShared() {
    isShared_ = true;
    parent_ = nullptr;
}

CNfMenuBase* CNfMenuBase::GetReturnTarget() const {
    return returnTargets_.empty() ? nullptr : returnTargets_.back().Get();
}

}  // namespace nfgui
