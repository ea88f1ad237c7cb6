#pragma once

#include <cstdint>
#include <functional>

// Time as the encoder sees it, in 100 ns units since 1601. Asked once a group, on the thread that makes the composite.
struct RdsWallTime {
    int64_t utc;
    int64_t localOffset;
};

using RdsClock = std::function<RdsWallTime()>;

// In the time zone that platform::LocalOffsetFileTime found last; it is asked here when the encoder is made.
RdsWallTime RdsSystemTime();
