#include "nfguilib/controls/list/ListPointer.h"

#include <algorithm>
#include <utility>

#include "nfguilib/controls/list/ListControl.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr int kHoldTimerId = 73;
constexpr int kHoldTimerMs = 10;
constexpr int kLookBackPerSample = 16;

// Held still, the pointer scrolls at every third tick; moved about, at every one.
constexpr int kAutoScrollTimerId = 74;
constexpr int kAutoScrollTimerMs = 70;
constexpr int kTicksPerSlowStep = 3;

constexpr platform::TickMs kToolTipDelayMs = 200;
constexpr int kToolTipTypeFace = 3;
constexpr int kToolTipLift = 3;  // above the control

}  // namespace

CListPointer::CListPointer(CListControl& list) : list_(list) {
    swipe_.SetCallback(this);
}

void CListPointer::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_LBUTTONDOWN:
            return OnPress(message);
        case GM_LBUTTONDBLCLK:
            return OnDoubleClick(message);
        case GM_MOUSEMOVE:
            if (list_.HasCapture()) OnMove(message.GetPosition());
            return;
        case GM_LBUTTONUP:
            if (list_.HasCapture()) OnRelease(message.GetPosition());
            return;
        case GM_CAPTURELOST:
            EndPress();
            swipe_.Stop();
            return Miss();
        case GM_RBUTTONUP:
            if (list_.params_.focusOnPress) list_.SetFocus();
            return;
        case GM_TIMER:
            if (message.value == kHoldTimerId) OnHoldTimer();
            if (message.value == kAutoScrollTimerId) OnAutoScrollTimer();
            return;
        default:
            return;
    }
}

void CListPointer::OnPress(const WindowMessage& message) {
    const CListControlParams& params = list_.params_;
    const Point point = message.GetPosition();
    list_.SetTouched();
    if (params.focusOnPress) list_.SetFocus();
    if (!list_.IsCreated() || !Rect::Of(list_.GetSize()).Contains(point)) return;

    list_.SetCapture(true);
    list_.SetTimer(kHoldTimerId, kHoldTimerMs);
    list_.SetTimer(kAutoScrollTimerId, kAutoScrollTimerMs);
    pressTick_ = platform::TickCount();
    selectionBeforePress_ = list_.selected_;
    list_.lastSelectReported_ = -1;  // a tap, which has no hot report, counts every time as well
    pointerIndex_ = list_.HitTest(point);
    lookBack_.assign(static_cast<size_t>(std::max(params.releaseLookBack / kLookBackPerSample, 0)), pointerIndex_);

    if (!list_.geometry_.HasCells() && (message.GetDevice() != PointerType::Mouse || params.mouseSwipe)) {
        swipe_.Begin(Along(point), std::max(static_cast<int>(list_.GetRowPitch()), 1));
        return;
    }
    swipe_.Stop();
    list_.SelectIfEnabled(pointerIndex_);
    ShowHot();
}

void CListPointer::OnDoubleClick(const WindowMessage& message) {
    // Quick clicks on two entries select one after the other, and two quick flicks swipe twice.
    const int hit = list_.HitTest(message.GetPosition());
    const bool isOnOneEntry = hit >= 0 && hit == list_.selected_;
    if (!list_.params_.doubleClickActivates || swipe_.IsActive() || !isOnOneEntry) return OnPress(message);
    list_.NotifyEntry(CN_ITEMDBLCLICK, hit);
}

void CListPointer::OnMove(Point point) {
    list_.SetTouched();
    pointerIndex_ = list_.HitTest(point);
    if (!list_.geometry_.HasCells()) {
        if (swipe_.Move(Along(point))) return;
        if (pointerIndex_ < 0) {
            isAutoScrollDue_ = true;
            return;
        }
    }
    if (pointerIndex_ < 0 && !Rect::Of(list_.GetSize()).Contains(point)) {
        Miss();
    } else if (pointerIndex_ >= 0 || list_.params_.gapDeselects) {
        list_.SelectIfEnabled(pointerIndex_);
    }
    ShowHot();
}

void CListPointer::OnRelease(Point point) {
    EndPress();
    if (!list_.IsCreated() || swipe_.IsSwipe(Along(point))) return;
    const bool looksBack = !lookBack_.empty() && !swipe_.IsActive();
    const int hit = looksBack ? lookBack_.front() : list_.HitTest(point);
    swipe_.Stop();
    if (hit < 0) return Miss();

    list_.SelectIfEnabled(hit);
    const CListControlItem_Interface* const item = list_.GetSourceItem(hit);
    if (item && item->IsDisabled()) list_.NotifyEntry(CN_ITEMCLICK, hit);
    list_.RedrawEntries(true);
    list_.NotifySelection(CN_ITEMSELECT);
}

void CListPointer::EndPress() {
    list_.KillTimer(kHoldTimerId);
    list_.KillTimer(kAutoScrollTimerId);
    isAutoScrollDue_ = false;
    HideToolTip();
    list_.SetCapture(false);
}

void CListPointer::Miss() {
    list_.selected_ = list_.params_.deselectOnMiss ? -1 : selectionBeforePress_;
    if (!list_.HasCapture()) list_.lastHotReported_ = -1;  // the next press is news, even on the same entry
    list_.RedrawEntries(true);
}

void CListPointer::ShowHot() {
    list_.RedrawEntries(true);
    list_.NotifySelection(CN_ITEMHOT);
}

void CListPointer::OnHoldTimer() {
    const bool isToolTipDue = platform::TickCount() - pressTick_ > kToolTipDelayMs;
    if (list_.params_.showToolTips && !isToolTipShown_ && isToolTipDue) ShowToolTip();
    if (lookBack_.empty() || swipe_.IsActive()) return;
    lookBack_.pop_front();
    lookBack_.push_back(pointerIndex_);
}

void CListPointer::OnAutoScrollTimer() {
    if (swipe_.IsActive()) return;
    autoScrollTicks_ = (autoScrollTicks_ + 1) % kTicksPerSlowStep;
    if (!std::exchange(isAutoScrollDue_, false) && autoScrollTicks_ != 0) return;
    list_.SetTouched();
    const Rect area = list_.geometry_.GetArea().Grown(Insets::All(1));
    const int cursor = Along(list_.GetCursorPosInWindow());
    if (cursor < Along(area.Origin())) list_.ScrollTo(list_.first_ - 1);
    if (cursor > Along({area.Right(), area.Bottom()})) list_.ScrollTo(list_.first_ + 1);
}

void CListPointer::MoveToolTip() {
    if (isToolTipShown_) ShowToolTip();
}

void CListPointer::ShowToolTip() {
    const CListControlItem_Interface* const item = list_.GetSelectedSourceItem();
    if (!item || !list_.geometry_.HasCells()) return HideToolTip();
    std::string text = item->GetColumnText(0).GetLongestText();
    if (item->IsDisabled() && !item->GetDisabledText().empty()) text += "\n" + item->GetDisabledText();
    if (text.empty()) return HideToolTip();
    isToolTipShown_ = true;
    const Point above = {list_.GetItemScreenRect(list_.selected_).Centre().x, list_.GetScreenRect().y - kToolTipLift};
    list_.GetManager()->ShowToolTip(&list_, {.text = text,
                                             .position = above,
                                             .anchor = ToolTipAnchor::Bottom,
                                             .typeFace = list_.GetSkin().GetTypeFace(kToolTipTypeFace),
                                             .closeOnMove = false});
}

void CListPointer::HideToolTip() {
    if (std::exchange(isToolTipShown_, false) && list_.IsCreated()) list_.GetManager()->HideToolTipFor(&list_);
}

int CListPointer::Along(Point point) const {
    return list_.params_.horizontal ? point.x : point.y;
}

int CListPointer::GetSwipePos() {
    return list_.first_;
}

void CListPointer::SetSwipePos(int position) {
    list_.ScrollTo(position);
}

bool CListPointer::IsSwipeHeld() {
    return list_.HasCapture();
}

}  // namespace nfgui
