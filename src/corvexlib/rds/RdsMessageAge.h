#pragma once

#include <string>

#include "platform/threads/Clock.h"

// How long the texts on air have been the same.
class CRdsMessageAge {
public:
    static constexpr int kLongestSeconds = 999999;

    explicit CRdsMessageAge(platform::TickMs now) : changeTime_(now) {}

    // Seconds. A fall back to the default texts does not count as a new message. Call it now and then: ticks
    // wrap.
    int Update(const std::string& ps, const std::string& rt, const std::string& defaultPs, const std::string& defaultRt,
               platform::TickMs now);

private:
    std::string ps_, rt_;
    platform::TickMs changeTime_;
};
