#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <utility>

class CNfPbLogs;
class CServiceMgr;
struct CNfPbProcess;

// Restart of the service, sleep, and restart or end of the computer. Saves nothing: that is the caller's to do first.
// Any thread.
class CNfPbPower {
public:
    struct Callbacks {
        std::function<void()> onSleep, onWake;
        std::function<void(bool isComing)> onPowerOff;  // for clients, before the computer is asked; false: it refuses
    };

    CNfPbPower(const CNfPbProcess& process, CServiceMgr& service, CNfPbLogs& logs, Callbacks callbacks)
        : process_(process), service_(service), logs_(logs), callbacks_(std::move(callbacks)) {}
    void Reset();  // before each start

    // Nothing happens to a program that runs in a console or is no service.
    void DoRestartWithoutSave();
    void RestartExe();
    void ScheduleExeRestart(int delayMs);
    void RestartWhenDue(uint32_t nowTick);  // from a timer

    // The system ends this program on its way down. When it refuses, the station stays on the air.
    void PowerOff(bool restart, bool force);

    void PowerSleep();
    void PowerWake();
    void OnPowerEvent(int event);  // as the system numbers them
    bool IsAsleep() const { return isAsleep_; }

private:
    bool IsRestartable() const;

    const CNfPbProcess& process_;
    CServiceMgr& service_;
    CNfPbLogs& logs_;
    const Callbacks callbacks_;
    std::atomic<uint32_t> restartDueTick_{0};  // 0: none
    std::atomic<bool> isAsleep_{false};
};

// A program that is no service has to see to its own successor.
bool RelaunchExe();           // starts a copy with the same arguments
void PrepareCrashRelaunch();  // has the crash handler start one, which waits until this one is gone

// Starts "dev_update.bat" of the home folder, a script of the station's own engineers. It runs with all rights of the
// engine, so it is refused when anybody else may have written it.
void RunDevUpdate(const CNfPbProcess& process);
