#pragma once

#include <string>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogRation.h"
#include "platform/threads/Clock.h"

// Tells the operator what has changed on the air: in the log "Event", and on the console where the engine runs in one.
// Trouble that comes and goes for months is told only now and then. For one thread, and no audio thread.
class CCorvexNotices {
public:
    using Clock = int64_t (*)();  // in microseconds

    explicit CCorvexNotices(Clock clock = platform::MonotonicUs) : clock_(clock) {}
    void Open(bool hasConsole);
    // False when it has to wait. Who tells of a state tries again for as long as it lasts, or the log stays wrong.
    bool Tell(LogLevel level, const std::string& text);

private:
    Clock clock_;
    CLogMgrClient log_;
    CLogRation ration_;
    bool hasConsole_ = false;
};
