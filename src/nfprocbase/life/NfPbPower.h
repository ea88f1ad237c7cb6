#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <utility>

#include "nfcommonlib/threads/SimpleMutex.h"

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

    // Sleep stops the sound devices. These return when that is done, and one waits for the other.
    void PowerSleep();  // somebody's wish, which only PowerWake ends
    void PowerWake();
    void OnComputerSleep(bool isGoingToSleep);  // when the computer wakes, an engine that slept before sleeps on
    void OnPowerEvent(int event);               // the same, as the system numbers it
    bool IsAsleep() const { return sleep_ != Sleep::None; }

private:
    enum class Sleep { None, WithComputer, ByWish };

    bool IsRestartable() const;
    void FallAsleep(Sleep reason);
    void WakeUp();

    const CNfPbProcess& process_;
    CServiceMgr& service_;
    CNfPbLogs& logs_;
    const Callbacks callbacks_;
    std::atomic<uint32_t> restartDueTick_{0};  // 0: none
    CSimpleMutex sleepChange_{"CNfPbPower::sleepChange"};
    std::atomic<Sleep> sleep_{Sleep::None};  // written under that lock; None only when the devices have started
};

// A program that is no service has to see to its own successor.
bool RelaunchExe();           // starts a copy with the same arguments
void PrepareCrashRelaunch();  // has the crash handler start one, which waits until this one is gone

// Starts "dev_update.bat" of the home folder, a script of the station's own engineers. It runs with all rights of the
// engine, so it is refused when anybody else may have written it.
void RunDevUpdate(const CNfPbProcess& process);
