#pragma once

#include <cstdint>
#include <functional>
#include <utility>

#include "nfcommonlib/logs/FreezeTerminate.h"

class CNfPbLogs;
struct CNfPbProcess;

// Ends a process that hangs, so that it is started anew, and saves what can still be saved.
class CNfPbFreezeGuard final : private CFreezeTerminate_Callback {
public:
    // secureHardware must not wait for anything.
    CNfPbFreezeGuard(const CNfPbProcess& process, CNfPbLogs& logs, std::function<void()> saveState,
                     std::function<void()> secureHardware)
        : process_(process),
          logs_(logs),
          saveState_(std::move(saveState)),
          secureHardware_(std::move(secureHardware)) {}
    ~CNfPbFreezeGuard();

    void Start();          // the freeze watchdog
    void EndAllThreads();  // asks every thread of the process to end, and goes on watching
    [[noreturn]] void ForceTerminate(const char* reason);
    void LeaveHungStop();  // says what hangs, and saves; takes less than a second

private:
    void OnTerminate() override;

    const CNfPbProcess& process_;
    CNfPbLogs& logs_;
    const std::function<void()> saveState_, secureHardware_;
};

// Announces a part of the shutdown to the freeze watchdog.
class CTimedOperationGuard {
public:
    CTimedOperationGuard(const char* name, int limitMs, int graceMs)
        : operation_(GetFreezeTerminate().TimedOperationStart(name, limitMs, graceMs)) {}
    ~CTimedOperationGuard() { GetFreezeTerminate().TimedOperationEnd(operation_); }
    CTimedOperationGuard(const CTimedOperationGuard&) = delete;
    CTimedOperationGuard& operator=(const CTimedOperationGuard&) = delete;

private:
    TimedOperation* const operation_;
};

// False when the work is still not done after the limit; it then goes on with nobody waiting.
bool RunWithin(uint32_t limitMs, const std::function<void()>& work);
