#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/threads/Thread.h"
#include "stereogen/feed/RdsSynchroniser.h"

// Runs the synchroniser beside the thread that hands over blocks, one piece behind it.
class RdsSyncThread {
public:
    struct Job {
        float rate = 0, modulator_rate = 0;  // Hz
        int reserve = 0;                     // samples without data that go into the ring first
        uint64_t affinity = 0;               // 0 leaves the thread where it is
    };

    explicit RdsSyncThread(RdsGenerator& rds);  // throws when memory or a thread is missing
    ~RdsSyncThread();

    // Copies the samples. Waits for the piece before, not for this one.
    void Feed(std::span<const float> composite, Job job);
    void WaitUntilDone() const;

private:
    enum State : int { kDone, kWork, kQuit };

    void Loop();
    void PassOn(State next);

    RdsSynchroniser synchroniser_;
    std::vector<float> samples_;  // these two belong to the thread while the state is kWork
    Job job_;
    std::atomic<State> state_{kDone};
    platform::CThread thread_;
};
