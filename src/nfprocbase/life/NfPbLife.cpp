#include "nfprocbase/life/NfPbLife.h"

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfprocbase/NfPbProcess.h"

void CNfPbLife::Enter(State next) {
    constexpr const char* kNames[] = {"Down",       "Starting", "Running",  "Ending",
                                      "Restarting", "Failed",   "Recovery", "Locked out"};
    state_ = next;
    process_.log->Log(kLogDebug, "State: %s", kNames[static_cast<int>(next)]);
}
