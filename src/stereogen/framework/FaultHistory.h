#pragma once

#include <array>
#include <cstddef>

#include "platform/threads/Clock.h"

// Tells a slot that fails again and again from one that has had a mishap, for the flags of StGenLastError.h.
class FaultHistory {
public:
    // True from the tenth fault within ten minutes.
    [[nodiscard]] bool Note(platform::TickMs now) {
        times_[count_++ % times_.size()] = now;
        return count_ >= times_.size() && now - times_[count_ % times_.size()] < kSpanMs;
    }

private:
    static constexpr platform::TickMs kSpanMs = 600000;

    std::array<platform::TickMs, 10> times_{};
    size_t count_ = 0;
};
