#pragma once

#include <array>

#include "desktop/EventLoop.h"
#include "nfguilib/messages/Watched.h"

namespace nfgui {

// The view that is swiped. Positions are in its own units, such as rows.
class CSwipeScroll_Callback {
public:
    virtual int GetSwipePos() = 0;
    virtual void SetSwipePos(int position) = 0;  // the view clamps it
    virtual bool IsSwipeHeld() = 0;              // the pointer that began the swipe is still down
    virtual bool CanSwipe() { return true; }

protected:
    ~CSwipeScroll_Callback() = default;
};

// Scrolling by touch: the view follows the pointer in whole units, and glides on after the release. Coordinates are
// pixels along the one axis that scrolls. A control calls Stop when it is destroyed.
class CSwipeScroll : public CWatchable {
public:
    ~CSwipeScroll() { StopTimer(); }

    void SetCallback(CSwipeScroll_Callback* view) { view_ = view; }

    bool Begin(int coordinate, int unitPixels);  // false when the view cannot scroll
    bool Move(int coordinate);                   // false when no swipe is active
    bool IsSwipe(int coordinate);                // at the release, whose speed it takes over; false for a tap
    void MoveTo(int coordinate);                 // only follows the pointer
    void Stop();
    bool IsActive() const { return timer_ != 0; }

private:
    void Step();
    void StopTimer();

    CSwipeScroll_Callback* view_ = nullptr;
    platform::CEventLoop::TimerId timer_ = 0;
    platform::TickMs pressTick_ = 0;
    platform::TickMs stepTick_ = 0;
    int unitPixels_ = 1;
    int startCoordinate_ = 0;
    int startPosition_ = 0;
    int lastCoordinate_ = 0;
    int pendingPixels_ = 0;              // moved since the last step
    std::array<int, 5> recentPixels_{};  // of the last steps
    double velocity_ = 0;                // pixels a step
    double position_ = 0;
};

}  // namespace nfgui
