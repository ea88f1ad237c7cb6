#pragma once

#include <cstdint>

#include "platform/threads/Clock.h"

namespace nfgui {

class CWindowCore;

// What a window does by itself as time passes. The timer runs only in windows that have a use for it.
class CHousekeeping {
public:
    explicit CHousekeeping(CWindowCore& core) : core_(core) {}

    void OnOpened();
    void Update();  // after a change of the parameters
    void OnTick();

    void SetAutoClose(uint32_t delayMs);
    void CancelAutoClose();

private:
    void KeepOnTop();

    CWindowCore& core_;
    platform::TickMs closeTick_ = 0;
};

}  // namespace nfgui
