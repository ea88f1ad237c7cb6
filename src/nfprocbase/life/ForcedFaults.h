#pragma once

#include <atomic>
#include <cstdint>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Faults on command, to prove on an installed system that crash reports, freeze watchdog and restart work. The locks
// are held by the thread that made the object, for good.
class CNfForcedFaults {
public:
    CNfForcedFaults();
    ~CNfForcedFaults();

    // True when the command is one of them. Deadlocks and the stall of the caller's thread happen here and now.
    bool Run(int command, CLogMgrClient& log);

    // What was put off for a second comes here: crash and stall of the timers' thread, stall of a notifying thread.
    void OnMaintenanceTimer(uint32_t nowTick);
    void OnNotification(uint32_t nowTick);

private:
    CSimpleMutex mutex_{"mutexFreezeTest"};
    CSimpleCritSec critSec_{"critsecFreezeTest"};
    std::atomic<uint32_t> crashTick_{0}, timerStallTick_{0}, threadStallTick_{0};  // due, 0: none
};
