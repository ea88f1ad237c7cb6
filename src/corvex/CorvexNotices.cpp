#include "corvex/CorvexNotices.h"

#include "nfcommonlib/logs/LogMgr.h"
#include "platform/text/Console.h"

void CCorvexNotices::Open(bool hasConsole) {
    log_.SetLogMgr(GetLogMgr(), "Event");
    hasConsole_ = hasConsole;
}

bool CCorvexNotices::Tell(LogLevel level, const std::string& text) {
    const int64_t nowUs = clock_();
    if (!ration_.Admit(nowUs)) return false;
    const std::string line = text + (ration_.IsOpen(nowUs) ? "" : " (the next notice waits for an hour)");
    log_.Log(level, "%s", line.c_str());
    if (hasConsole_) platform::WriteConsole(line + "\n");
    return true;
}
