#include "nfprocbase/life/ForcedFaults.h"

#include <cstdlib>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/life/Commands.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kDelayMs = 1000;
constexpr uint32_t kStallStepMs = 60000;

struct Row {
    int command;
    const char* text;
};
constexpr Row kRows[] = {
    {NfPbCommand::ForceCrash, "pxForceCrash command issued. Scheduling..."},
    {NfPbCommand::ForceTimerStall, "Force Timer Stall command issued. Scheduling..."},
    {NfPbCommand::ForceThreadStall, "Force Timer Stall command issued. Scheduling..."},
    {NfPbCommand::ForceHttpThreadStall,
     "Force HTTP Thread Stall command issued. We shall never return from this callback."},
    {NfPbCommand::ForceMutexDeadlock,
     "Force Mutex Deadlock command issued. We will take a mutex which shall never be ours."},
    {NfPbCommand::ForceCritSecDeadlock,
     "Force CritSec Deadlock command issued. We will take a critical section which shall never be ours."},
};

[[noreturn]] void Stall() {
    while (true) platform::SleepMs(kStallStepMs);
}

uint32_t DueTick() {
    const uint32_t due = platform::TickCount() + kDelayMs;
    return due != 0 ? due : 1;
}

bool IsDue(uint32_t dueTick, uint32_t nowTick) {
    return dueTick != 0 && static_cast<int32_t>(nowTick - dueTick) > 0;
}

}  // namespace

CNfForcedFaults::CNfForcedFaults() {
    mutex_.Lock("NfProcBase constructor");
    critSec_.Lock("NfProcBase constructor");
}

CNfForcedFaults::~CNfForcedFaults() {
    mutex_.Unlock();
    critSec_.Unlock();
}

bool CNfForcedFaults::Run(int command, CLogMgrClient& log) {
    const char* text = nullptr;
    for (const Row& row : kRows) {
        if (row.command == command) text = row.text;
    }
    if (!text) return false;
    log.Log(kLogAlert, "%s", text);
    DebugPrintLine("%s", text);
    switch (command) {
        case NfPbCommand::ForceCrash:
            crashTick_ = DueTick();
            break;
        case NfPbCommand::ForceTimerStall:
            timerStallTick_ = DueTick();
            break;
        case NfPbCommand::ForceThreadStall:
            threadStallTick_ = DueTick();
            break;
        case NfPbCommand::ForceHttpThreadStall:
            Stall();
        case NfPbCommand::ForceMutexDeadlock:
            mutex_.Lock("ForceMutexDeadlock");
            break;
        case NfPbCommand::ForceCritSecDeadlock:
            critSec_.Lock("ForceCritSecDeadlock");
            break;
        default:
            break;
    }
    return true;
}

void CNfForcedFaults::OnMaintenanceTimer(uint32_t nowTick) {
    SetThreadActivity("NFPB FORCED_CRASH");
    if (IsDue(crashTick_, nowTick)) {
        SetThreadActivity("USER_INDUCED_CRASH_INTENTIONALLY");  // in the report, for whoever it is sent to
        std::abort();
    }
    SetThreadActivity("NFPB FORCED_TIMERSTALL");
    if (IsDue(timerStallTick_, nowTick)) Stall();
    SetThreadActivity(nullptr);
}

void CNfForcedFaults::OnNotification(uint32_t nowTick) {
    if (IsDue(threadStallTick_, nowTick)) Stall();
}
