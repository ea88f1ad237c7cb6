#include "nfcommonlib/logs/EventWarnings.h"

#include <cstdarg>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "platform/threads/Clock.h"

void CEventWarnings::Warn(const char* format, ...) {
    {
        const std::scoped_lock lock(mutex_);
        if (!ration_.Admit(platform::MonotonicUs())) return;
    }
    CLogMgrClient log;
    log.SetLogMgr(GetLogMgr(), "Event");
    va_list arguments;
    va_start(arguments, format);
    log.Logv(kLogWarning, format, arguments);
    va_end(arguments);
}
