#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace platform {

// An operating-system thread. It begins with the nice value and processors of the process, not its starter's, and in
// real time only when the starter has that from the program's start. Priorities, affinity and names that the system
// refuses are ignored: the thread then runs with what it has, and WasPriorityRefused tells the status page.
class CThread {
public:
    CThread() = default;
    ~CThread() { Join(); }
    CThread(const CThread&) = delete;
    CThread& operator=(const CThread&) = delete;

    // False when the system has no room for another thread. stackBytes 0 is the system's default.
    [[nodiscard]] bool Start(const std::string& name, std::function<void()> body, size_t stackBytes = 0);
    void Join();
    void Detach();  // nobody will join it
    bool IsJoinable() const { return started_; }

    uint32_t GetId() const { return id_; }  // system thread id, 0 before it was started

private:
    uintptr_t handle_ = 0;
    bool started_ = false;
    uint32_t id_ = 0;
};

uint32_t CurrentThreadId();

// level -15 to 15 (15 and above: real-time round robin, with the audio order in realtimePriority 1 to 99; else nice).
// False when refused. The thread id is the system's. A program that may not raise priorities does not lower them
// either, since the thread could never come back.
bool SetThreadPriority(uint32_t threadId, int level, int realtimePriority = 20);
int GetThreadPriority(uint32_t threadId);  // the level
bool WasPriorityRefused();                 // at least once in this process

// The program itself was started with real-time priority.
bool IsRealtimeProcess();

bool SetThreadAffinity(uint32_t threadId, uint64_t mask);
uint64_t GetThreadAffinity(uint32_t threadId);  // 0 when unknown
int ProcessorCount();

struct ThreadInfo {
    uint32_t id;
    int priority;
    std::string name;
};
// Of this process or another one, in the order of their ids; empty when it cannot be read.
std::vector<ThreadInfo> ListProcessThreads(uint32_t processId = 0);

// A thread of this process is inside the kernel and cannot be woken: it waits for a disk or a device that does not
// answer. Until that does, the process cannot end either.
bool IsHeldUpByDevice();

// Denormal numbers count as zero on the calling thread. Every thread that processes audio calls it once.
void SetFlushToZero();

// Locks all memory of the process once it was touched, now and later, so that audio threads never wait for swapped
// pages. False when not allowed.
bool LockProcessMemory();

}  // namespace platform
