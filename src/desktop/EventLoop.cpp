#include "desktop/EventLoop.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace platform {

void CEventLoop::Post(Task task) {
    const std::scoped_lock lock(mutex_);
    // The loop does not sleep while tasks wait, so only the first has to wake it.
    if (posted_.empty()) wake_.Set();
    posted_.push_back(std::move(task));
}

CEventLoop::TimerId CEventLoop::StartTimer(uint32_t periodMs, Task tick) {
    const std::scoped_lock lock(mutex_);
    timers_[++lastTimerId_] = {std::max(periodMs, 1u), TickCount(), std::make_shared<Task>(std::move(tick))};
    if (!IsGuiThread()) wake_.Set();
    return lastTimerId_;
}

void CEventLoop::StopTimer(TimerId timer) {
    decltype(timers_)::node_type stopped;
    const std::scoped_lock lock(mutex_);
    stopped = timers_.extract(timer);
}

void CEventLoop::Quit(int exitCode) {
    const std::scoped_lock lock(mutex_);
    exitCode_ = exitCode;
    wake_.Set();
}

std::optional<int> CEventLoop::GetExitCode() const {
    const std::scoped_lock lock(mutex_);
    return exitCode_;
}

int CEventLoop::Run() {
    RunUntil([] { return false; });
    return GetExitCode().value_or(0);
}

bool CEventLoop::RunUntil(const std::function<bool()>& isDone, uint32_t limitMs) {
    const TickMs startTick = TickCount();
    while (!GetExitCode()) {
        const uint32_t idleMs = RunPass();
        if (isDone()) return true;
        if (idleMs == 0 && limitMs == kForever) continue;
        const uint32_t elapsedMs = TickCount() - startTick;
        if (limitMs != kForever && elapsedMs >= limitMs) return false;
        const uint32_t waitMs = limitMs == kForever ? idleMs : std::min(idleMs, limitMs - elapsedMs);
        if (waitMs > 0 && !GetExitCode()) WaitForInput(waitMs);
    }
    return false;
}

void CEventLoop::RunPending() {
    while (RunPass() == 0) continue;
}

void CEventLoop::DropTasks() {
    std::deque<Task> posted;
    std::map<TimerId, Timer> timers;
    const std::scoped_lock lock(mutex_);
    posted.swap(posted_);
    timers.swap(timers_);
}

uint32_t CEventLoop::RunPass() {
    const bool hadTasks = RunPosted();
    const bool hadInput = DispatchInput();
    RunDueTimers();
    const uint32_t serviceIdleMs = timerService_ ? timerService_() : kForever;
    Flush();
    return hadTasks || hadInput ? 0 : std::min(serviceIdleMs, GetIdleMs());
}

// One at a time, so that an inner loop goes on with the next, and only those that waited at the start, so that a flood
// of them cannot starve input and timers.
bool CEventLoop::RunPosted() {
    std::unique_lock lock(mutex_);
    const size_t count = posted_.size();
    for (size_t i = 0; i < count && !posted_.empty(); ++i) {
        Task task = std::move(posted_.front());
        posted_.pop_front();
        lock.unlock();
        std::exchange(task, nullptr)();
        lock.lock();
    }
    return count > 0;
}

void CEventLoop::RunDueTimers() {
    std::unique_lock lock(mutex_);
    const TimerId newest = lastTimerId_;
    // A tick may start and stop any timer, so each step looks up its successor anew.
    for (auto entry = timers_.begin(); entry != timers_.end() && entry->first <= newest;) {
        const TimerId id = entry->first;
        Timer& timer = entry->second;
        const uint32_t elapsedMs = TickCount() - timer.startTick;
        if (elapsedMs >= timer.periodMs) {
            timer.startTick += elapsedMs - elapsedMs % timer.periodMs;
            std::shared_ptr<Task> tick = timer.tick;
            lock.unlock();
            (*std::exchange(tick, nullptr))();
            lock.lock();
        }
        entry = timers_.upper_bound(id);
    }
}

uint32_t CEventLoop::GetIdleMs() const {
    const std::scoped_lock lock(mutex_);
    if (!posted_.empty()) return 0;
    const TickMs now = TickCount();
    uint32_t idleMs = kForever;
    for (const auto& [id, timer] : timers_) {
        idleMs = std::min(idleMs, timer.periodMs - std::min(timer.periodMs, now - timer.startTick));
    }
    return idleMs;
}

}  // namespace platform
