#include "nfprocbase/start/NfPbInstanceLock.h"

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfprocbase/NfPbProcess.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kTries = 10;
constexpr uint32_t kRetryMs = 250;

}  // namespace

bool CNfPbInstanceLock::TryAcquireUNM() {
    return name_.IsHeld() || name_.Acquire("Global\\" + process_.GetLockName());
}

bool CNfPbInstanceLock::AcquireUNM() {
    CLogMgrClient& log = *process_.log;
    bool isHeld = TryAcquireUNM();
    for (int i = 1; i <= kTries && !isHeld; ++i) {
        log.Log(kLogInfo, "UNM acquisition failed (try %i)", i);
        platform::SleepMs(kRetryMs);
        isHeld = TryAcquireUNM();
    }
    if (isHeld) {
        log.Log(kLogInfo, "UNM acquired");
    } else {
        log.Log(kLogInfo, "Unable to acquire UNM, giving up after %i tries", kTries);
    }
    return isHeld;
}
