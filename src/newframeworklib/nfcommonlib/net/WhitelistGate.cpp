#include "nfcommonlib/net/WhitelistGate.h"

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "platform/threads/Clock.h"

bool CWhitelistGate::Admit(uint32_t address) {
    if (GetIpWhitelist().IsAllowed(address)) return true;
    const std::scoped_lock lock(mutex_);
    if (ration_.Admit(platform::MonotonicUs())) {
        CLogMgrClient log;
        log.SetLogMgr(GetLogMgr(), "Event");
        log.Log(kLogWarning,
                "%s: %s refused. For access, add it to the HTTP Access IP whitelist (http_whitelist_0 ...)",
                inputName_.c_str(), FormatIpAddress(address).c_str());
    }
    return false;
}
