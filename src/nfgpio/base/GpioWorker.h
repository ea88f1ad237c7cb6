#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"

namespace nfgpio {

// The one thread on which inputs, outputs and dayparts keep their state and run their actions. So no contact fires
// twice, and loading a preset holds up none of the process's timers.
//
// It makes a pass every 20 ms and is never woken early: outputs, inputs and scripts that an operator has wired into a
// ring cannot go round faster than that.
class CGpioWorker : private CSimpleThreadHandler {
public:
    using Job = std::function<void()>;
    static constexpr uint32_t kPassMs = 20;

    ~CGpioWorker() override { Stop(); }

    void AddTimer(uint32_t intervalMs, Job job);  // before Start; up to kPassMs means every pass
    void Post(Job job);                           // any thread; jobs run in their order, ahead of the timers

    void Start() { thread_.Start(); }
    void RequestStop();
    void Stop();

    void RunPass();  // what the thread does; tests call it instead of Start

private:
    struct Timer {
        uint32_t intervalMs;
        Job job;
        platform::TickMs lastTick;
    };

    void ThreadProc(CSimpleThread& thread) override;

    std::vector<Timer> timers_;
    std::atomic<bool> isStopping_{false};
    std::mutex mutex_;
    std::vector<Job> jobs_;
    CSimpleThread thread_{"CNfCommonGPIO::thread", this};
};

}  // namespace nfgpio
