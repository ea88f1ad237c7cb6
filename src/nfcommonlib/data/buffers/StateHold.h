#pragma once

#include <cstdint>
#include <utility>

#include "platform/threads/Clock.h"

// Remembers a value and tells whether a new one differs.
class CState {
public:
    int Get() const { return state_; }
    int GetPrevious() const { return previous_; }
    // True when the value has changed.
    bool Set(int value) {
        if (value == state_) return false;
        Force(value);
        return true;
    }
    void Force(int value) { previous_ = std::exchange(state_, value); }

private:
    int state_ = 0;
    int previous_ = 0;
};

// Keeps a condition true for a while after its last trigger, for lamps that show recent activity.
class CStateHold {
public:
    explicit CStateHold(int holdTimeMs = 1000) : holdMs(holdTimeMs) {}

    bool Update(bool trigger, platform::TickMs now) {
        if (trigger) {
            triggerTick_ = now;
            state_ = true;
        }
        if (static_cast<int32_t>(now - triggerTick_) >= holdMs) state_ = false;
        return state_;
    }
    // True when the condition differs from that at the last call.
    bool UpdateChanged(bool trigger, platform::TickMs now) {
        const bool state = Update(trigger, now);
        return std::exchange(reported_, state) != state;
    }
    bool IsSet() const { return state_; }

    int holdMs;

private:
    platform::TickMs triggerTick_ = 0;
    bool state_ = false;
    bool reported_ = false;
};
