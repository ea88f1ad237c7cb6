#pragma once

#include <string>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogRation.h"

// Tells the operator what has changed on the air: in the log "Event", and on the console where the engine runs in one.
// Trouble that comes and goes for months is told only now and then. For one thread, and no audio thread.
class CCorvexNotices {
public:
    void Open(bool hasConsole);
    void Tell(LogLevel level, const std::string& text);

private:
    CLogMgrClient log_;
    CLogRation ration_;
    bool hasConsole_ = false;
};
