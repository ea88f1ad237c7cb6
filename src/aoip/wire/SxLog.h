#pragma once

#include <string>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogThrottle.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "platform/threads/Clock.h"

// How the streams and the clock keep track of what happens to them.

namespace aoip {

using platform::TickMs;

// Made after the process's logs, or its lines go nowhere.
struct CSxLog : CLogMgrClient {
    explicit CSxLog(const char* logName = "Sonaplex") { SetLogMgr(GetLogMgr(), logName); }
};

inline void SetUpThrottle(CLogThrottle& throttle, const std::string& name) {
    constexpr int kBurstLines = 5, kQuietMs = 5000;
    throttle.Set(name, kBurstLines, kQuietMs);
}

// When something happened last. Any thread, audio threads included.
struct CEventStamp : CDraggedTimestamp {
    CEventStamp() { offset = 0; }
};

inline constexpr int kStreamTimeoutMs = 250;  // without a packet for so long, a stream has stopped
inline constexpr int kProblemShownMs = 3000;

}  // namespace aoip
