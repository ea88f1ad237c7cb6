#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <limits>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "nfcommonlib/threads/ThreadPriority.h"
#include "nfcommonlib/threads/ThreadSnapshot.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"

class CSimpleThread;

// A freeze grace for what may hang for good, such as a disk: it is reported, and the process goes on.
constexpr int kFreezeOnlyReported = std::numeric_limits<int>::max();

// Owns a thread and is its body. One handler may serve several threads and tells them apart by the argument.
class CSimpleThreadHandler {
public:
    virtual ~CSimpleThreadHandler() = default;
    virtual void ThreadProc(CSimpleThread& thread) = 0;
};

// A named worker thread. Its body repeats its work while WaitForStop or IsRunning returns true:
//
//     while (thread.WaitForStop(250)) { ... }
//
// The class whose members the body uses must call Stop in its own destructor; a base class or a member that does it
// later lets the body run on a half-destroyed object.
// The owner's thread calls Start, Stop and the setters; Wake and RequestStop may come from anywhere.
class CSimpleThread {
public:
    // Names have the form "CFreezeTerminate::thread".
    explicit CSimpleThread(const char* name = "", CSimpleThreadHandler* handler = nullptr);
    virtual ~CSimpleThread();
    CSimpleThread(const CSimpleThread&) = delete;
    CSimpleThread& operator=(const CSimpleThread&) = delete;

    void SetHandler(CSimpleThreadHandler* handler) { handler_ = handler; }
    void SetName(const std::string& name);
    const std::string& GetName() const { return name_; }

    // 0 when the thread runs (its body has been entered), 1 when it was not started. May be called again after its end.
    int Start();

    // Asks the body to end and waits until it has left, without limit. From the thread itself it only asks.
    void Stop();
    void RequestStop();  // does not wait
    void Wake();         // ends the body's current WaitForStop early

    // For a body that never returns: from now on nobody waits for it. The handler must outlive it.
    void ClearActive();

    // For the body. Both are its sign of life for the freeze watchdog.
    bool IsRunning();
    bool WaitForStop(uint32_t timeoutMs);

    // The event behind WaitForStop. Sockets attached to it and whoever sets it wake the body.
    platform::CEvent& GetStopEvent() { return stopEvent_; }

    // A code of ThreadPriority.h. What the system refuses is ignored. A base priority given to a running thread holds
    // for this run only.
    void SetPriority(int code);
    void SetAffinityMask(uint64_t mask);  // 0 is ignored

    // How long it may show no sign of life, and how much longer before the process is ended; 0 = the watchdog's own.
    void SetFreezeLimits(int limitMs, int graceMs);
    int GetFreezeLimit() const { return freezeLimitMs_; }
    int GetFreezeGrace() const { return freezeGraceMs_; }
    void SetStallCheckExempt(bool exempt) { stallCheckExempt_ = exempt; }
    bool IsStallCheckExempt() const { return stallCheckExempt_; }

    // What the thread is busy with: a coarse state and an activity. Literals only.
    void SetStateText(const char* text) { stateText_ = text; }
    const char* GetStateText() const { return stateText_; }        // or null
    const char* GetActivityText() const { return activityText_; }  // or null

    bool IsActive() const { return isActive_; }   // the body runs
    bool HasFaulted() const { return faulted_; }  // an exception ended the last body
    bool IsStopping() const { return stopping_; }
    uint32_t GetStopElapsed() const;  // ms since Stop was called
    bool IsInWait() const { return inWait_; }
    bool LastWaitTimedOut() const { return lastWaitTimedOut_; }
    uint32_t GetLastWait() const { return lastWaitMs_; }
    uint32_t GetHeartbeat() const { return heartbeat_; }  // tick
    int GetPriority() const { return priorityCode_; }
    uint64_t GetAffinityMask() const { return affinityMask_; }
    int GetIdealProcessor() const { return idealProcessor_; }
    uint32_t GetThreadId() const { return threadId_; }  // 0 when it does not run

    uint32_t reportCounter = 0;  // of the freeze watchdog, for its current episode

    // --- Idle: no program switches these on ---
    bool StopWithTimeout(uint32_t timeoutMs);  // false when the body is still there after it
    void SetIdealProcessor(int processor) { idealProcessor_ = processor; }
    void SetStackSize(size_t bytes) { stackBytes_ = bytes; }
    int GetAppliedPriority() const { return appliedPriority_; }
    void SetUserData(void* data) { userData_ = data; }  // the owner's, and so is the tag
    void* GetUserData() const { return userData_; }
    void SetUserTag(int tag) { userTag_ = tag; }
    int GetUserTag() const { return userTag_; }

private:
    friend class CSimpleThreadManager;
    friend void SetThreadActivity(const char* text);
    friend void ReportThreadProgress();
    struct Life;

    void ThreadEntry(const std::shared_ptr<Life>& life);
    void RunBody();
    void Beat();
    void WaitForEnd();
    void ApplyPriority(int code);

    std::string name_;
    std::atomic<CSimpleThreadHandler*> handler_;
    platform::CEvent stopEvent_;
    std::mutex startStopMutex_;
    platform::CThread thread_;
    std::shared_ptr<Life> life_;  // of the current or last body
    size_t stackBytes_;

    std::atomic<bool> keepRunning_{false};
    std::atomic<bool> isActive_{false};
    std::atomic<bool> faulted_{false};
    std::atomic<uint32_t> threadId_{0};
    std::atomic<int> priorityCode_{0};
    std::atomic<int> appliedPriority_{0};
    std::atomic<uint64_t> affinityMask_;
    std::atomic<int> idealProcessor_{-1};

    std::atomic<const char*> stateText_{nullptr};
    std::atomic<const char*> activityText_{nullptr};
    std::atomic<int> freezeLimitMs_{0};
    std::atomic<int> freezeGraceMs_{0};
    std::atomic<bool> stallCheckExempt_{false};
    std::atomic<bool> stopping_{false};
    std::atomic<uint32_t> stopTick_{0};
    std::atomic<uint32_t> heartbeat_{0};
    std::atomic<uint32_t> lastWaitMs_{0};
    std::atomic<bool> lastWaitTimedOut_{false};
    std::atomic<bool> inWait_{false};

    std::atomic<void*> userData_{nullptr};
    std::atomic<int> userTag_{0};
    std::list<CSimpleThread*>::iterator registryEntry_;
};

// All thread objects, in the order in which they were built. No other lock is taken while this one's own is held.
class CSimpleThreadManager {
public:
    static CSimpleThreadManager& Get();

    void Register(CSimpleThread& thread);
    void Unregister(CSimpleThread& thread);

    // For walks over the list.
    void LockRegistry() { mutex_.lock(); }
    void UnlockRegistry() { mutex_.unlock(); }
    const std::list<CSimpleThread*>& GetList() const { return threads_; }

    // Gives the default mask to every thread that has none.
    void ApplyDefaultAffinity();
    // Asks all threads to end and waits for none.
    void PrimeKill();
    // Threads of the process that are no active CSimpleThread.
    [[nodiscard]] bool GetExternalThreads(std::vector<ThreadListEntry>& out);
    std::vector<std::string> GetNamesOfStopping();  // somebody waits for their end

    // --- Idle: no program switches these on ---
    // "Threads: 12 (9 active)", then one line for each thread without a sign of life for two seconds.
    std::vector<std::string> GetStatusLines();

private:
    std::mutex mutex_;
    std::list<CSimpleThread*> threads_;
};

// Text for the freeze watchdog and crash reports: what the calling thread does now. A literal, or null to clear it.
void SetThreadActivity(const char* text);

// A sign of life of the calling thread, for long work that waits now and then but gets on.
void ReportThreadProgress();

// The thread object whose body runs on the calling thread, or null. Safe in a signal handler.
const CSimpleThread* GetCurrentSimpleThread();

// For threads built later; 0 is the system's default.
void SetDefaultThreadAffinity(uint64_t mask);
uint64_t GetDefaultThreadAffinity();

void PrimeKillAllThreads();

// Does some work, and reports an exception that leaves it as every thread does for its body; false then. For threads
// that serve many owners and must not end by the fault of one.
bool RunGuarded(const std::function<void()>& work);

// Called on the thread that an exception was reported on. The activity may be null.
using ThreadFaultHook = void (*)(const char* threadName, const char* activity, const char* what);
void SetThreadFaultHook(ThreadFaultHook hook);

// --- Idle: no program switches these on ---

void SetDefaultThreadStackSize(size_t bytes);  // as the affinity above

// For a library that is being unloaded: no Stop waits any more, since the threads are gone or held up.
void SetProcessDetaching(bool detaching);
