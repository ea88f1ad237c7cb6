#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <utility>
#include <vector>

#include "nfcommonlib/threads/SimpleThread.h"

namespace nfgpio {

// The one thread on which inputs, outputs and dayparts keep their state and run their actions. So no contact fires
// twice, and loading a preset holds up none of the process's timers.
//
// It makes a pass when something that it looks at has changed, and four times a second for the clocks. After each it
// rests for 20 ms, whoever calls: outputs, inputs and scripts that an operator has wired into a ring cannot go round
// faster than that.
class CGpioWorker : private CSimpleThreadHandler {
public:
    using Job = std::function<void()>;

    ~CGpioWorker() override { Stop(); }

    void AddCheck(Job check) { checks_.push_back(std::move(check)); }  // before Start; part of every pass
    void Wake() { thread_.Wake(); }  // any thread, as the next: what a check looks at has changed
    void Post(Job job);              // jobs run in their order, ahead of the checks

    void Start() { thread_.Start(); }
    void RequestStop();
    void Stop();

    void RunPass();  // what the thread does; tests call it instead of Start

private:
    void ThreadProc(CSimpleThread& thread) override;

    std::vector<Job> checks_;
    std::atomic<bool> isStopping_{false};
    std::mutex mutex_;
    std::vector<Job> jobs_;
    CSimpleThread thread_{"CNfCommonGPIO::thread", this};
};

}  // namespace nfgpio
