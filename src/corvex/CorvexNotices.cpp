#include "corvex/CorvexNotices.h"

#include "nfcommonlib/logs/LogMgr.h"
#include "platform/text/Console.h"
#include "platform/threads/Clock.h"

void CCorvexNotices::Open(bool hasConsole) {
    log_.SetLogMgr(GetLogMgr(), "Event");
    hasConsole_ = hasConsole;
}

void CCorvexNotices::Tell(LogLevel level, const std::string& text) {
    if (!ration_.Admit(platform::MonotonicUs())) return;
    log_.Log(level, "%s", text.c_str());
    if (hasConsole_) (void)platform::WriteConsole(text + "\n", 0);  // a terminal that stands still misses it
}
