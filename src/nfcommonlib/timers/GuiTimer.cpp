#include "nfcommonlib/timers/GuiTimer.h"

#include <algorithm>
#include <vector>

#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"

namespace {

struct RunningTimer {
    CGuiTimer* timer;
    uint32_t id;
    uint32_t periodMs;
    platform::TickMs startTick;  // of the running period

    uint32_t GetMsLeft() const { return periodMs - std::min(periodMs, platform::TickCount() - startTick); }
};

// Each thread serves its own, so no lock is needed.
thread_local std::vector<RunningTimer> runningTimers;
thread_local uint32_t lastId = 0;

}  // namespace

void CGuiTimer::Start(int periodMs) {
    Stop();
    if (!handler_) return;
    if (++lastId == 0) ++lastId;
    id_ = lastId;
    runningTimers.push_back({this, id_, static_cast<uint32_t>(std::max(periodMs, 1)), platform::TickCount()});
}

void CGuiTimer::Stop() {
    if (id_ == 0) return;
    std::erase_if(runningTimers, [this](const RunningTimer& entry) { return entry.timer == this; });
    id_ = 0;
}

uint32_t ServeGuiTimers() {
    std::vector<uint32_t> dueIds;
    for (RunningTimer& entry : runningTimers) {
        if (entry.GetMsLeft() > 0) continue;
        entry.startTick = platform::TickCount();
        dueIds.push_back(entry.id);
    }
    for (const uint32_t id : dueIds) {
        // A handler before this one may have stopped it.
        const auto entry = std::ranges::find(runningTimers, id, &RunningTimer::id);
        if (entry == runningTimers.end()) continue;
        CGuiTimer* const timer = entry->timer;
        if (timer->handler_) timer->handler_->OnGuiTimer(timer);
    }
    if (runningTimers.empty()) return platform::kForever;
    return std::ranges::min(runningTimers, {}, &RunningTimer::GetMsLeft).GetMsLeft();
}
