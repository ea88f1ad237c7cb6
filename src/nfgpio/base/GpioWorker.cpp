#include "nfgpio/base/GpioWorker.h"

#include "platform/threads/Clock.h"

namespace nfgpio {
namespace {

constexpr uint32_t kRestMs = 20;
constexpr uint32_t kClockMs = 250;  // at whole multiples, where flashing outputs turn over

}  // namespace

void CGpioWorker::Post(Job job) {
    if (isStopping_) return;
    {
        const std::scoped_lock lock(mutex_);
        jobs_.push_back(std::move(job));
    }
    Wake();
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
    while (thread.WaitForStop(kClockMs - platform::TickCount() % kClockMs)) {
        RunPass();
        platform::SleepMs(kRestMs);
    }
}

void CGpioWorker::RunPass() {
    std::vector<Job> jobs;
    {
        const std::scoped_lock lock(mutex_);
        jobs.swap(jobs_);
    }
    for (const std::vector<Job>* const list : {&jobs, &checks_}) {
        for (const Job& job : *list) {
            if (!isStopping_) RunGuarded(job);
        }
    }
}

}  // namespace nfgpio
