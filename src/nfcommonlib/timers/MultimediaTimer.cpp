#include "nfcommonlib/timers/MultimediaTimer.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Thread.h"

namespace {

using Clock = std::chrono::steady_clock;

// Ticks are short and everything else waits for them, so they come before the audio threads.
constexpr int kRealtimePriority = 60;

// A machine that slept doesn't catch up for hours.
constexpr auto kMaxCatchUp = std::chrono::seconds(1);

constexpr int kKeepPriority = 15;

}  // namespace

// The one thread behind all timers; it starts with the first and runs to the end of the process.
class CTimerThread {
public:
    static CTimerThread& Get() {
        static CNeverDestroyed<CTimerThread> instance;
        return instance.Get();
    }

    void Add(CTimer& timer, int periodMs);
    void Remove(const CTimer& timer);  // waits for a running tick, unless called inside one

private:
    struct Entry {
        CTimer* timer;
        Clock::duration period;
        Clock::time_point next;
    };

    void Run();
    void ApplyPriority() const;

    std::mutex mutex_;
    std::condition_variable wake_;  // the timers have changed
    std::condition_variable idle_;  // a tick is over
    std::vector<Entry> entries_;
    const CTimer* current_ = nullptr;  // whose tick is running
    bool running_ = false;
    std::atomic<uint32_t> threadId_{0};
    platform::CThread thread_;
};

void CTimerThread::Add(CTimer& timer, int periodMs) {
    std::lock_guard grab(mutex_);
    if (!running_) running_ = thread_.Start("MM Timer", [this] { Run(); });
    if (!running_) {
        DebugPrintf("Error creating multimedia timer. %i timers created\n", static_cast<int>(entries_.size()));
        return;
    }
    const auto period = std::chrono::milliseconds(std::max(periodMs, 1));
    entries_.push_back({&timer, period, Clock::now() + period});
    wake_.notify_one();
}

void CTimerThread::Remove(const CTimer& timer) {
    std::unique_lock grab(mutex_);
    std::erase_if(entries_, [&](const Entry& entry) { return entry.timer == &timer; });
    if (platform::CurrentThreadId() == threadId_) return;
    idle_.wait(grab, [&] { return current_ != &timer; });
}

void CTimerThread::ApplyPriority() const {
    CTimerManager& manager = CTimerManager::Get();
    if (!manager.applyPriority_.exchange(false)) return;
    const int code = manager.priorityCode_;
    if (code == kKeepPriority) return;
    SetThreadPriorityCode(platform::CurrentThreadId(), code);
    if (IsActualPriority(code)) DebugPrintf("SET ACTUAL THREAD PRIORITY %i\n", code - kActualPriorityBase);
}

void CTimerThread::Run() {
    const uint32_t threadId = platform::CurrentThreadId();
    threadId_ = threadId;
    RegisterExternalThreadName(threadId, "MM Timer");
    platform::SetThreadPriority(threadId, kKeepPriority, kRealtimePriority);

    std::unique_lock grab(mutex_);
    while (true) {
        const auto next = std::ranges::min_element(entries_, {}, &Entry::next);
        if (next == entries_.end()) {
            wake_.wait(grab);
            continue;
        }
        const Clock::time_point now = Clock::now();
        if (now < next->next) {
            const Clock::time_point deadline = next->next;
            wake_.wait_until(grab, deadline);
            continue;
        }
        next->next += next->period;
        if (const auto late = now - next->next; late > kMaxCatchUp) next->next += late / next->period * next->period;
        CTimer* timer = next->timer;
        current_ = timer;
        grab.unlock();
        ApplyPriority();
        RunGuarded([timer] { timer->Tick(); });
        grab.lock();
        current_ = nullptr;
        idle_.notify_all();
    }
}

void CTimerBase::SetName(const std::string& name) {
    CGrabSimpleMutex grab(&CTimerManager::Get().mutex_, "SetName");
    name_ = name;
}

CTimer::CTimer() {
    CTimerManager& manager = CTimerManager::Get();
    affinityMask_ = manager.defaultAffinity_.load();
    applyAffinity_ = affinityMask_ != 0;
    CGrabSimpleMutex grab(&manager.mutex_, "CTimer");
    manager.timers_.push_back(this);
}

CTimer::~CTimer() {
    CTimer::Stop();
    CTimerManager& manager = CTimerManager::Get();
    CGrabSimpleMutex grab(&manager.mutex_, "~CTimer");
    std::erase(manager.timers_, this);
}

void CTimer::Start(int periodMs, int resolutionMs) {
    CTimerThread::Get().Remove(*this);
    started_ = true;
    if (CTimerHandler* handler = handler_) handler->OnTimer(this);
    enabled_ = true;
    callbackThreadId_ = 0;
    periodMs_ = periodMs;
    resolutionMs_ = resolutionMs;
    CTimerThread::Get().Add(*this, periodMs);
}

void CTimer::Stop() {
    Disable();
    CTimerThread::Get().Remove(*this);
    callbackThreadId_ = 0;
    started_ = false;
}

void CTimer::Tick() {
    if (callbackThreadId_ == 0) callbackThreadId_ = platform::CurrentThreadId();
    if (applyAffinity_.exchange(false)) platform::SetThreadAffinity(platform::CurrentThreadId(), affinityMask_);
    CTimerHandler* handler = handler_;
    if (handler && enabled_) handler->OnTimer(this);
}

TimerInfo CTimer::GetInfo() {
    TimerInfo info{GetName(), periodMs_, resolutionMs_, affinityMask_, callbackThreadId_, started_, ""};
    // Clients that are being called may make timers, which waits for whoever asks here.
    if (!clientLock_.TryLock("GetInfo")) return info;
    for (const CSharedTimer* client : clients_)
        if (client) info.clientNames += client->GetName() + "\n";
    clientLock_.Unlock();
    return info;
}

CTimerManager& CTimerManager::Get() {
    static CNeverDestroyed<CTimerManager> instance;
    return instance.Get();
}

std::vector<TimerInfo> CTimerManager::GetTimers() {
    CGrabSimpleMutex grab(&mutex_, "GetTimers");
    std::vector<TimerInfo> out;
    for (CTimer* timer : timers_) out.push_back(timer->GetInfo());
    return out;
}

void CTimerManager::SetThreadPriorityCode(int code) {
    priorityCode_ = code;
    applyPriority_ = true;
}

void CTimerManager::ApplyDefaultAffinity() {
    const uint64_t mask = defaultAffinity_;
    if (mask == 0) return;
    CGrabSimpleMutex grab(&mutex_, "ApplyDefaultAffinity");
    for (CTimer* timer : timers_) {
        if (timer->affinityMask_ != 0) continue;
        timer->affinityMask_ = mask;
        timer->applyAffinity_ = true;
    }
}

void CSharedTimer::Start(int periodMs, int resolutionMs) {
    Stop();
    periodMs_ = periodMs;
    resolutionMs_ = resolutionMs;
    CSharedTimerManager::Get().StartTimer(*this);
}

void CSharedTimer::Stop() {
    CSharedTimerManager::Get().StopTimer(*this);
}

CSharedTimerManager& CSharedTimerManager::Get() {
    static CNeverDestroyed<CSharedTimerManager> instance;
    return instance.Get();
}

void CSharedTimerManager::StartTimer(CSharedTimer& timer) {
    bool isNew = false;
    CTimer* server = nullptr;
    {
        CGrabSimpleMutex grab(&serverLock_, "Notify_StartTimer");
        auto found = std::ranges::find_if(servers_, [&](const Server& each) {
            return each.periodMs == timer.periodMs_ && each.resolutionMs == timer.resolutionMs_;
        });
        isNew = found == servers_.end();
        if (isNew) found = servers_.emplace(servers_.end(), timer.periodMs_, timer.resolutionMs_);
        found->users++;
        server = &found->timer;
    }
    {
        CGrabSimpleCritSec grab(&server->clientLock_);
        timer.server_ = server;
        timer.started_ = true;
        server->clients_.push_back(&timer);
    }
    if (!isNew) return;
    server->SetName("Shared Timer: " + timer.GetName());
    server->SetHandler(this);
    server->Start(timer.periodMs_, timer.resolutionMs_);
}

void CSharedTimerManager::StopTimer(CSharedTimer& timer) {
    timer.started_ = false;
    CTimer* server = std::exchange(timer.server_, nullptr);
    if (!server) return;
    {
        CGrabSimpleCritSec grab(&server->clientLock_);
        std::ranges::replace(server->clients_, &timer, nullptr);
    }
    std::list<Server> unused;  // ends after the lock is free, since it waits for its tick
    CGrabSimpleMutex grab(&serverLock_, "Notify_StopTimer");
    const auto found = std::ranges::find_if(servers_, [&](const Server& each) { return &each.timer == server; });
    if (--found->users == 0) unused.splice(unused.end(), servers_, found);
}

void CSharedTimerManager::OnTimer(CTimerBase* timer) {
    CTimer& server = static_cast<CTimer&>(*timer);
    CGrabSimpleCritSec grab(&server.clientLock_);
    std::erase(server.clients_, nullptr);
    // Handlers may take other clients out and add new ones, which wait for the next tick.
    for (size_t i = 0, count = server.clients_.size(); i < count; i++) {
        CSharedTimer* client = server.clients_[i];
        if (!client || !client->started_) continue;
        if (CTimerHandler* handler = client->handler_) handler->OnTimer(client);
    }
}
