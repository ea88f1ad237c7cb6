#pragma once

#include <deque>

#include "nfguilib/controls/scrolling/SwipeScroll.h"
#include "nfguilib/messages/WindowMessage.h"
#include "platform/threads/Clock.h"

namespace nfgui {

class CListControl;

// What mouse and finger do to a list control. The mouse selects as it presses and drags, and scrolls when it is held
// beyond the entries. A finger swipes a list and selects with a tap; in a grid it acts like the mouse.
class CListPointer : private CSwipeScroll_Callback {
public:
    explicit CListPointer(CListControl& list);

    void OnMessage(const WindowMessage& message);  // under the list's LockItems
    bool IsSwiping() const { return swipe_.IsActive(); }
    void StopSwipe() { swipe_.Stop(); }
    void MoveToolTip();  // to the selected entry, if it is shown
    void HideToolTip();

private:
    int GetSwipePos() override;
    void SetSwipePos(int position) override;
    bool IsSwipeHeld() override;

    void OnPress(const WindowMessage& message);
    void OnDoubleClick(const WindowMessage& message);
    void OnMove(Point point);
    void OnRelease(Point point);
    void EndPress();
    void Miss();
    void ShowHot();

    void OnHoldTimer();
    void OnAutoScrollTimer();
    void ShowToolTip();

    int Along(Point point) const;  // the coordinate in which the list scrolls

    CListControl& list_;
    CSwipeScroll swipe_;
    platform::TickMs pressTick_ = 0;
    int selectionBeforePress_ = -1;
    int pointerIndex_ = -1;
    std::deque<int> lookBack_;  // the entries that were under the pointer, oldest first
    bool isToolTipShown_ = false;
    bool isAutoScrollDue_ = false;
    int autoScrollTicks_ = 0;
};

}  // namespace nfgui
