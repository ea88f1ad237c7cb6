#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"

// Timers with a steady millisecond clock. One high-priority thread of the process serves all of them; their deadlines
// are absolute, so a late tick is followed by the next one in time and no tick is lost.

class CTimerBase;

class CTimerHandler {
public:
    virtual ~CTimerHandler() = default;
    // On the timer thread, but for the one immediate call that Start makes. Must be short.
    virtual void OnTimer(CTimerBase* timer) = 0;
};

class CTimerBase {
public:
    virtual ~CTimerBase() = default;
    virtual void Start(int periodMs, int resolutionMs) = 0;  // set a handler first
    virtual void Stop() = 0;
    virtual void SetHandler(CTimerHandler* handler) = 0;
    virtual void Disable() = 0;  // no more calls; the timer itself runs on. Safe inside OnTimer.
    virtual bool IsMultimediaTimer() const { return false; }

    void SetUserValue(int value) { userValue_ = value; }  // the owner's
    int GetUserValue() const { return userValue_; }
    void SetName(const std::string& name);
    const std::string& GetName() const { return name_; }

private:
    std::atomic<int> userValue_{0};
    std::string name_;
};

class CSharedTimer;

// What the debug page shows of a timer.
struct TimerInfo {
    std::string name;
    int periodMs = 0;
    int resolutionMs = 0;
    uint64_t affinityMask = 0;
    uint32_t callbackThreadId = 0;  // 0 before the first tick
    bool isStarted = false;
    std::string clientNames;  // of the shared timers that ride on it, a line each; empty while they are being called
};

// A timer of its own. Stop and the destructor wait for a running tick: never call them inside OnTimer.
class CTimer : public CTimerBase {
public:
    CTimer();
    ~CTimer() override;
    CTimer(const CTimer&) = delete;
    CTimer& operator=(const CTimer&) = delete;

    // Calls the handler once at once, on the calling thread.
    void Start(int periodMs, int resolutionMs) override;
    void Stop() override;
    void SetHandler(CTimerHandler* handler) override { handler_ = handler; }
    void Disable() override { enabled_ = false; }
    bool IsMultimediaTimer() const override { return true; }

private:
    friend class CTimerManager;
    friend class CSharedTimerManager;
    friend class CTimerThread;
    void Tick();  // on the timer thread
    TimerInfo GetInfo();

    std::atomic<int> periodMs_{0};
    std::atomic<int> resolutionMs_{0};
    std::atomic<CTimerHandler*> handler_{nullptr};
    std::atomic<bool> enabled_{false};
    std::atomic<bool> started_{false};
    std::atomic<uint32_t> callbackThreadId_{0};
    std::atomic<uint64_t> affinityMask_;
    std::atomic<bool> applyAffinity_;
    CSimpleCritSec clientLock_{"CTimer::mutexClientList"};
    std::vector<CSharedTimer*> clients_;  // null where one left during a tick
};

// Looks like a timer of its own, but all shared timers of equal period and resolution tick together on one CTimer.
// Inside OnTimer it may only be stopped when it isn't the last one.
class CSharedTimer : public CTimerBase {
public:
    CSharedTimer() = default;
    ~CSharedTimer() override { Stop(); }
    CSharedTimer(const CSharedTimer&) = delete;
    CSharedTimer& operator=(const CSharedTimer&) = delete;

    // The first shared timer of a CTimer is called once at once, on the calling thread.
    void Start(int periodMs, int resolutionMs) override;
    void Stop() override;
    void SetHandler(CTimerHandler* handler) override { handler_ = handler; }
    void Disable() override { started_ = false; }

private:
    friend class CSharedTimerManager;
    std::atomic<bool> started_{false};
    std::atomic<CTimerHandler*> handler_{nullptr};
    int periodMs_ = 0;
    int resolutionMs_ = 0;
    CTimer* server_ = nullptr;
};

// All CTimer objects of the process.
class CTimerManager {
public:
    static CTimerManager& Get();

    std::vector<TimerInfo> GetTimers();

    // A code as CSimpleThread::SetPriority takes it; 15, the initial value, keeps the thread's own.
    void SetThreadPriorityCode(int code);
    // Processors for the timer thread; timers built later take the mask too.
    void SetDefaultAffinity(uint64_t mask) { defaultAffinity_ = mask; }
    void ApplyDefaultAffinity();  // to timers that have no mask yet

private:
    friend class CTimer;
    friend class CTimerBase;
    friend class CTimerThread;
    CSimpleMutex mutex_{"CTimerManager::mutex"};  // of the list and of all names
    std::vector<CTimer*> timers_;
    std::atomic<uint64_t> defaultAffinity_{0};
    std::atomic<int> priorityCode_{15};
    std::atomic<bool> applyPriority_{false};
};

// Finds or makes the CTimer for each shared timer.
class CSharedTimerManager : public CTimerHandler {
public:
    static CSharedTimerManager& Get();

    void StartTimer(CSharedTimer& timer);
    void StopTimer(CSharedTimer& timer);
    void OnTimer(CTimerBase* timer) override;

private:
    struct Server {
        Server(int period, int resolution) : periodMs(period), resolutionMs(resolution) {}
        CTimer timer;
        int periodMs;
        int resolutionMs;
        int users = 0;  // attached or about to be
    };
    // Never held together with a client lock: handlers start and stop other shared timers.
    CSimpleMutex serverLock_{"CSharedTimerManager::mutexServerList"};
    std::list<Server> servers_;
};
