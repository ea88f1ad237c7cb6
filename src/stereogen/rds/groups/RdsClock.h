#pragma once

#include <cstdint>
#include <functional>

// Time as the encoder sees it, in 100 ns units since 1601. Asked once a group, on the thread that makes the composite.
struct RdsWallTime {
    int64_t utc;
    int64_t localOffset;
};

using RdsClock = std::function<RdsWallTime()>;

// In the time zone that platform::LocalOffsetFileTime found last. The encoder asks that once, when it is made; its
// owner has to go on asking, or summer time begins unnoticed.
RdsWallTime RdsSystemTime();
