#pragma once

#include <atomic>
#include <cstdint>

#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"

// The assist thread of a slot, which takes the second channel or the second half of a block, and the hand-off to it.
// All operations belong to the thread that processes the slot's block.
class FrameworkWorkerRecord {
public:
    ~FrameworkWorkerRecord();

    // Throws when there is no thread to be had.
    void start_thread();

    // Runs job(0) here and job(1) on the assist thread, and returns when both are done. Without the thread both run
    // here.
    template <class Job>
    void share(const Job& job) {
        job_ = &job;
        run_ = [](const void* erased, int index) { (*static_cast<const Job*>(erased))(index); };
        run_both();
    }

    uint64_t affinity = 0;  // processors of the assist thread from its next job on; 0 is any

private:
    void run_both();
    void serve();

    const void* job_ = nullptr;
    void (*run_)(const void* job, int index) = nullptr;
    platform::CEvent start_, done_;
    std::atomic<bool> stop_{false};
    platform::CThread thread_;
};

// Runs job(0) and job(1): side by side with an assistant, else one after the other.
template <class Job>
void run_both(FrameworkWorkerRecord* assistant, const Job& job) {
    if (assistant) return assistant->share(job);
    job(0);
    job(1);
}
