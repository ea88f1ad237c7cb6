#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/threads/Clock.h"

class CUtilityTimer;
class CUtilityTimerSingleton;

class CUtilityTimerCallback {
public:
    virtual void OnTimer(CUtilityTimer* timer) = 0;

protected:
    ~CUtilityTimerCallback() = default;
};

struct CUtilityTimerStatistics {
    CUtilityTimer* timer = nullptr;  // it may be gone by now. This and the next two are empty in a timer's own copy
    std::string name;
    int intervalMs = 0;
    int64_t longestCallNs = 0;
    uint64_t callCount = 0;
    uint64_t totalNs = 0;
};

// Periodic housekeeping: calls its owner back every so many milliseconds on the thread of its singleton, which sleeps
// until a timer is due, at least 10 ms, and serves its timers one after another. The rate has no drift; a timer that
// was held up makes up for at most three intervals (or a second).
//
// All operations may be called from any thread, also from a callback. Stop and the destructor wait for the pass that is
// running: never call them while holding a lock that a callback of the same singleton takes.
class CUtilityTimer {
public:
    CUtilityTimer();  // stopped, served by the process's default singleton
    virtual ~CUtilityTimer();
    CUtilityTimer(const CUtilityTimer&) = delete;
    CUtilityTimer& operator=(const CUtilityTimer&) = delete;

    void SetName(const std::string& name);
    const std::string& GetName() const { return name_; }
    void SetSingleton(CUtilityTimerSingleton& singleton);  // while stopped only

    // The first call comes one interval later, or up to 25 ms more, together with those of others. On a running timer
    // it replaces callback and interval and keeps the schedule.
    void Start(CUtilityTimerCallback* callback, int intervalMs);
    void Stop();     // no call is running or will come when it returns
    void Suspend();  // skips calls until the next Start; the schedule goes on
    void Trigger();  // calls at once, on that thread, and counts anew from there

    int GetInterval() const { return intervalMs_; }
    void SetUserTag(uint32_t tag) { userTag_ = tag; }  // the owner's, to tell its timers apart
    uint32_t GetUserTag() const { return userTag_; }

private:
    friend class CUtilityTimerSingleton;
    CUtilityTimerSingleton* singleton_;
    std::string name_;
    std::atomic<const char*> activityText_{""};  // the name as the freeze watchdog may read it at any time
    std::atomic<CUtilityTimerCallback*> callback_{nullptr};
    std::atomic<int> intervalMs_{0};
    std::atomic<bool> active_{false};
    std::atomic<bool> triggered_{false};
    std::atomic<bool> registered_{false};
    std::atomic<uint32_t> userTag_{0};
    // Owned by the singleton's thread.
    CUtilityTimerStatistics statistics_;
    std::optional<platform::TickMs> dueBase_;  // from where the next interval counts; none when not seen yet
};

// One thread and the timers that it serves. It starts with its first timer and must outlive all of them.
class CUtilityTimerSingleton {
public:
    // Freeze limit and grace are those of the freeze watchdog, 0 for its defaults.
    explicit CUtilityTimerSingleton(const std::string& name, int freezeLimitMs = 0, int freezeGraceMs = 0);
    virtual ~CUtilityTimerSingleton();
    CUtilityTimerSingleton(const CUtilityTimerSingleton&) = delete;
    CUtilityTimerSingleton& operator=(const CUtilityTimerSingleton&) = delete;

    void AddTimer(CUtilityTimer* timer);
    void RemoveTimer(CUtilityTimer* timer);
    void Wake();                                                     // a timer is due sooner than it was
    void GetStatistics(std::vector<CUtilityTimerStatistics>& list);  // in the order in which the timers joined
    void ResetStatistics();

    // --- Idle: no program switches these on ---
    void StopThread();  // for good: no timer of this singleton is called any more

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

// The singletons of the process; slow or risky work has one of its own so that it holds up nobody else.
enum class UtilityTimerGroup {
    Default,
    SlowInit,
    ReadMetadata,
    RemovableMedia,
    Kantar,  // idle, like the next
    TestStream,
};
CUtilityTimerSingleton& GetUtilityTimerSingleton(UtilityTimerGroup group = UtilityTimerGroup::Default);
