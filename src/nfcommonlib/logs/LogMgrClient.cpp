#include "nfcommonlib/logs/LogMgrClient.h"

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrInstance.h"
#include "nfcommonlib/logs/LogThrottle.h"

void CLogMgrClient::SetLogMgr(CLogMgr* manager, const std::string& logName) {
    manager_ = manager;
    log_ = manager ? manager->GetInstance(logName) : nullptr;
}

void CLogMgrClient::Log(int level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Logv(level, format, arguments);
    va_end(arguments);
}

void CLogMgrClient::Logv(int level, const char* format, va_list arguments) {
    if (log_) log_->Logv(level, format, arguments);
}
