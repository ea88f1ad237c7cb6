#pragma once

#include <optional>

#include "platform/threads/Clock.h"

namespace nfgui {

// A run of quick detents in one direction. Each adds the run's speed to a sum, which gives a step whenever it
// overflows, and the speed grows as the run goes on. So a knob that is merely brushed moves nothing.
class CWheelRun {
public:
    bool AddDetent(int direction, bool isSlowMode, platform::TickMs now);  // true when it gives a step
    void End() { lastDetent_.reset(); }

private:
    static constexpr int kFirstSpeed = 150;

    std::optional<platform::TickMs> lastDetent_;
    int direction_ = 0;
    int count_ = 0;
    int speed_ = kFirstSpeed;
    int sum_ = 0;
};

}  // namespace nfgui
