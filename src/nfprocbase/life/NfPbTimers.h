#pragma once

#include <array>
#include <functional>
#include <utility>

#include "nfcommonlib/timers/UtilityTimer.h"

class CNfProcBaseHooks;

// The ticks of the host's housekeeping. The product's hooks hear each tick before the owner does.
class CNfPbTimers : public CUtilityTimerCallback {
public:
    struct Callbacks {
        // Every 10, 15, 25, 50, 100, 250, 500, 1000, 2000 and 5000 ms, all on one thread that must not be held up.
        // The product may do without those below 100 ms.
        std::function<void(int intervalMs)> onTick;
        // Every 10 s, on a thread that may wait for disks.
        std::function<void(bool isFirst)> onSlowTick;
    };

    CNfPbTimers(CNfProcBaseHooks& hooks, Callbacks callbacks) : hooks_(hooks), callbacks_(std::move(callbacks)) {}
    virtual ~CNfPbTimers() { StopMaintenanceTimers(); }

    void StartUtilityTimers();
    void SuspendUtilityTimers();   // does not wait; also from a tick
    void StopMaintenanceTimers();  // no tick is running or will come when it returns

    // Other timers that are given this callback end in the hook OnOtherUtilityTimer.
    void OnTimer(CUtilityTimer* timer) override;

private:
    void OnMaintenanceTimerInternal(int intervalMs);

    CNfProcBaseHooks& hooks_;
    const Callbacks callbacks_;
    unsigned secondCount_ = 0;
    bool isFirstSlowTick_ = true;
    std::array<CUtilityTimer, 9> maintenanceTimers_;
    CUtilityTimer slowTimer_;
};
