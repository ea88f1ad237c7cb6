#pragma once

#include <optional>

#include "nfguilib/messages/WindowCodes.h"
#include "platform/threads/Clock.h"

namespace nfgui {

class CWindowCore;

// Follows the pointer while it is over a window, and sends GM_MOUSEPOS, GM_MOUSEENTER, GM_MOUSEHOVER and GM_MOUSELEAVE.
class CMouseTracking {
public:
    explicit CMouseTracking(CWindowCore& core) : core_(core) {}

    void Start();  // also at each move
    void Stop();
    void Step();

    bool sendsHover = true;

private:
    struct Visit {
        bool hasEntered = false;
        std::optional<Point> position;  // on the screen, as last reported
        unsigned buttons = 0;
        const void* target = nullptr;
        std::optional<platform::TickMs> restingSince;  // while a hover is pending
    };

    void Leave();
    void ReportPosition(Point cursor);
    void SetTarget(const void* object);
    void CheckHover();
    void NotifyAbout(WindowCode code, const void* object);
    void SetPace(int periodMs);

    CWindowCore& core_;
    int periodMs_ = 0;  // 0: not tracking
    Visit visit_;
};

}  // namespace nfgui
