#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace platform {

// An operating-system thread. Priorities, affinity and names that the system refuses are ignored: the thread then runs
// with what it has, and PriorityRefused tells the status page.
class CThread {
public:
    CThread() = default;
    ~CThread();  // joins
    CThread(const CThread&) = delete;
    CThread& operator=(const CThread&) = delete;

    // False when the system has no room for another thread. stackBytes 0 is the system's default.
    [[nodiscard]] bool Start(const std::string& name, std::function<void()> body, size_t stackBytes = 0);
    void Join();
    bool IsJoinable() const { return started_; }

    uint32_t GetId() const { return id_; }  // system thread id, 0 before it runs

private:
    uintptr_t handle_ = 0;
    bool started_ = false;
    uint32_t id_ = 0;
};

uint32_t CurrentThreadId();

// level -15 to 15 (15 and above: real-time round robin, with the audio order in realtimePriority 1 to 99; else nice).
// False when refused. The thread id is the system's.
bool SetThreadPriority(uint32_t threadId, int level, int realtimePriority = 20);
int GetThreadPriority(uint32_t threadId);

bool SetThreadAffinity(uint32_t threadId, uint64_t mask);
uint64_t GetThreadAffinity(uint32_t threadId);
int ProcessorCount();

struct ThreadInfo {
    uint32_t id;
    int priority;
    std::string name;
};
std::vector<ThreadInfo> ListProcessThreads();

// Denormal numbers count as zero on the calling thread. Every thread that processes audio calls it once.
void SetFlushToZero();

// Locks all memory of the process now and later, so that audio threads meet no page faults. False when not allowed.
bool LockProcessMemory();

}  // namespace platform
