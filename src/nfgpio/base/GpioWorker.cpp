#include "nfgpio/base/GpioWorker.h"

#include <utility>

namespace nfgpio {

void CGpioWorker::AddTimer(uint32_t intervalMs, Job job) {
    timers_.push_back({intervalMs, std::move(job), platform::TickCount() - intervalMs});
}

void CGpioWorker::Post(Job job) {
    if (isStopping_) return;
    const std::scoped_lock lock(mutex_);
    jobs_.push_back(std::move(job));
}

void CGpioWorker::RequestStop() {
    isStopping_ = true;
    thread_.RequestStop();
}

void CGpioWorker::Stop() {
    RequestStop();
    thread_.Stop();
}

void CGpioWorker::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(kPassMs)) RunPass();
}

void CGpioWorker::RunPass() {
    std::vector<Job> jobs;
    {
        const std::scoped_lock lock(mutex_);
        jobs.swap(jobs_);
    }
    for (const Job& job : jobs) {
        if (!isStopping_) RunGuarded(job);
    }
    const platform::TickMs now = platform::TickCount();
    for (Timer& timer : timers_) {
        if (isStopping_ || (timer.intervalMs > kPassMs && now - timer.lastTick < timer.intervalMs)) continue;
        timer.lastTick = now;
        RunGuarded(timer.job);
    }
}

}  // namespace nfgpio
