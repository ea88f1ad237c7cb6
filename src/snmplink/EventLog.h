#pragma once

#include <string>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrClient.h"

namespace snmplink {

inline void Warn(const std::string& text) {
    CLogMgrClient log;
    log.SetLogMgr(GetLogMgr(), "Event");
    log.Log(kLogWarning, "%s", text.c_str());
}

}  // namespace snmplink
