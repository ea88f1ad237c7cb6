#pragma once

#include <mutex>

#include "nfcommonlib/logs/LogRation.h"

// Warns in the log "Event" of something that may go on for months, such as a sender that keeps trying, without filling
// the disk. One for each kind of trouble. Any thread but audio threads.
class CEventWarnings {
public:
    void Warn(const char* format, ...) __attribute__((format(printf, 2, 3)));

private:
    std::mutex mutex_;
    CLogRation ration_;
};
