#include "nfprocbase/life/NfPbTimers.h"

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/NfProcBaseHooks.h"

namespace {

constexpr std::array<int, 9> kIntervalsMs = {2000, 1000, 500, 250, 100, 50, 25, 15, 10};
constexpr int kCountedIntervalMs = 5000;  // has no timer and no hook: every fifth tick of the second
constexpr int kSlowIntervalMs = 10000;
constexpr uint32_t kMaintenanceTag = 0x49305332;  // "2S0I"
constexpr uint32_t kSlowTag = 0x49305333;         // "3S0I"

}  // namespace

void CNfPbTimers::StartUtilityTimers() {
    secondCount_ = 0;
    isFirstSlowTick_ = true;
    for (size_t i = 0; i < kIntervalsMs.size() && kIntervalsMs[i] >= hooks_.GetShortestTickMs(); ++i) {
        CUtilityTimer& timer = maintenanceTimers_[i];
        timer.SetUserTag(kMaintenanceTag);
        timer.SetName(FormatString("CNfProcBase::utilityTimer %ims", kIntervalsMs[i]));
        timer.Start(this, kIntervalsMs[i]);
    }
    slowTimer_.SetSingleton(GetUtilityTimerSingleton(UtilityTimerGroup::SlowInit));
    slowTimer_.SetName("CNfProcBase::utilityTimerSlowMaintenance");
    slowTimer_.SetUserTag(kSlowTag);
    slowTimer_.Start(this, kSlowIntervalMs);
}

void CNfPbTimers::SuspendUtilityTimers() {
    for (CUtilityTimer& timer : maintenanceTimers_) timer.Suspend();
    slowTimer_.Suspend();
}

void CNfPbTimers::StopMaintenanceTimers() {
    for (CUtilityTimer& timer : maintenanceTimers_) timer.Stop();
    slowTimer_.Stop();
}

void CNfPbTimers::OnTimer(CUtilityTimer* timer) {
    if (timer->GetUserTag() == kMaintenanceTag) {
        OnMaintenanceTimerInternal(timer->GetInterval());
    } else if (timer->GetUserTag() == kSlowTag) {
        hooks_.OnSlowMaintenanceTimer();
        callbacks_.onSlowTick(std::exchange(isFirstSlowTick_, false));
    } else {
        hooks_.OnOtherUtilityTimer(*timer);
    }
}

void CNfPbTimers::OnMaintenanceTimerInternal(int intervalMs) {
    SetThreadActivity("NFPB OnMaintenanceTimer");
    hooks_.OnMaintenanceTimer(intervalMs);
    callbacks_.onTick(intervalMs);
    if (intervalMs == 1000 && ++secondCount_ % (kCountedIntervalMs / 1000) == 0) callbacks_.onTick(kCountedIntervalMs);
    SetThreadActivity(nullptr);
}
