#include "nfcommonlib/timers/UtilityTimer.h"

#include <algorithm>
#include <mutex>
#include <numeric>
#include <set>
#include <utility>

#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace {

constexpr int kShortestSleepMs = 10, kLongestSleepMs = 250;
constexpr int kCommonStepMs = 25;  // schedules begin at multiples of it, so that many timers fall due together
constexpr int kCatchUpIntervals = 3;
constexpr int64_t kMinCatchUpMs = 1000;
constexpr size_t kMaxActivityText = 63;

// The watchdog reads activity texts without a lock, also those of timers that have just gone, so they stay for good.
// Timers are named after the line that starts them: there are few.
const char* KeepText(const std::string& name) {
    static CNeverDestroyed<std::mutex> mutex;
    static CNeverDestroyed<std::set<std::string>> texts;
    std::lock_guard grab(mutex.Get());
    return texts.Get().insert(name.substr(0, kMaxActivityText)).first->c_str();
}

// In the order of UtilityTimerGroup.
constexpr struct {
    const char* name;
    int freezeLimitMs, freezeGraceMs;
} kSingletons[] = {
    {"global utilityTimerSingleton", 0, 0},
    {"global utilityTimerSingleton_SlowInit", 60000, kFreezeOnlyReported},  // saves settings: a disk may hang
    {"utilityTimerSingleton_ReadMetadataNf", 300000, 300000},
    {"utilityTimerSingleton_RemovableMedia", 60000, 0},
    {"g_UtilityTimerSingleton_Kantar", 0, 0},
    {"utsTestStream", 30000, 0},
};

std::vector<std::unique_ptr<CUtilityTimerSingleton>> MakeSingletons() {
    std::vector<std::unique_ptr<CUtilityTimerSingleton>> singletons;
    for (const auto& [name, freezeLimitMs, freezeGraceMs] : kSingletons)
        singletons.push_back(std::make_unique<CUtilityTimerSingleton>(name, freezeLimitMs, freezeGraceMs));
    return singletons;
}

}  // namespace

CUtilityTimer::CUtilityTimer() : singleton_(&GetUtilityTimerSingleton()) {}

CUtilityTimer::~CUtilityTimer() {
    Stop();
}

void CUtilityTimer::SetName(const std::string& name) {
    name_ = name;
    activityText_ = KeepText(name);
}

void CUtilityTimer::SetSingleton(CUtilityTimerSingleton& singleton) {
    if (!registered_) singleton_ = &singleton;
}

void CUtilityTimer::Start(CUtilityTimerCallback* callback, int intervalMs) {
    if (!callback) return;
    callback_ = callback;
    intervalMs_ = intervalMs;
    active_ = true;
    if (!registered_.exchange(true)) singleton_->AddTimer(this);
    singleton_->Wake();
}

void CUtilityTimer::Stop() {
    if (!registered_) return;
    active_ = false;
    singleton_->RemoveTimer(this);
    registered_ = false;
}

void CUtilityTimer::Suspend() {
    active_ = false;
}
void CUtilityTimer::Trigger() {
    triggered_ = true;
    singleton_->Wake();
}

struct CUtilityTimerSingleton::Impl : CSimpleThreadHandler {
    explicit Impl(const std::string& name) : thread((name + " thread").c_str(), this) {}
    ~Impl() override { thread.Stop(); }

    void ThreadProc(CSimpleThread& self) override;
    void RunPass();
    uint32_t GetSleepMs();
    void MergePending();
    bool IsDue(CUtilityTimer& timer, platform::TickMs now) const;
    void Call(CUtilityTimer& timer);
    void ShowActivity(const char* text) {
        thread.SetStateText(text);
        SetThreadActivity(text);
    }

    // Order: the list's lock, which a pass holds from beginning to end, then that of the pending timers.
    CSimpleCritSec listLock{"mtxUTS"};
    CSimpleCritSec pendingLock;
    std::vector<CUtilityTimer*> timers;  // in the order of joining; null where one has left
    CUtilityTimer* current = nullptr;    // whose callback is running
    std::vector<CUtilityTimer*> pending;
    std::vector<CUtilityTimer*> merging;
    bool started = false;
    CSimpleThread thread;
};

CUtilityTimerSingleton::CUtilityTimerSingleton(const std::string& name, int freezeLimitMs, int freezeGraceMs)
    : impl_(std::make_unique<Impl>(name)) {
    impl_->thread.SetFreezeLimits(freezeLimitMs, freezeGraceMs);
}

CUtilityTimerSingleton::~CUtilityTimerSingleton() = default;

void CUtilityTimerSingleton::AddTimer(CUtilityTimer* timer) {
    bool isFirst = false;
    {
        CGrabSimpleCritSec grab(&impl_->pendingLock, "AddTimer");
        impl_->pending.push_back(timer);
        isFirst = !std::exchange(impl_->started, true);
    }
    if (isFirst) impl_->thread.Start();
}

void CUtilityTimerSingleton::RemoveTimer(CUtilityTimer* timer) {
    CGrabSimpleCritSec grab(&impl_->listLock, "RemoveTimer");
    std::ranges::replace(impl_->timers, timer, nullptr);
    if (impl_->current == timer) impl_->current = nullptr;
    CGrabSimpleCritSec grabPending(&impl_->pendingLock, "RemoveTimer");
    std::erase(impl_->pending, timer);
}

// Without the list's lock, for which the thread may be waiting.
void CUtilityTimerSingleton::StopThread() {
    {
        CGrabSimpleCritSec grab(&impl_->pendingLock, "UTS stopping thread");
        impl_->started = true;
    }
    impl_->thread.Stop();
}

void CUtilityTimerSingleton::Wake() {
    impl_->thread.Wake();
}

void CUtilityTimerSingleton::GetStatistics(std::vector<CUtilityTimerStatistics>& list) {
    CGrabSimpleCritSec grab(&impl_->listLock, "GetStatistics");
    list.clear();
    for (CUtilityTimer* timer : impl_->timers) {
        if (!timer) continue;
        list.push_back(timer->statistics_);
        list.back().timer = timer;
        list.back().name = timer->activityText_;
        list.back().intervalMs = timer->GetInterval();
    }
}

void CUtilityTimerSingleton::ResetStatistics() {
    CGrabSimpleCritSec grab(&impl_->listLock, "ResetStatistics");
    for (CUtilityTimer* timer : impl_->timers)
        if (timer) timer->statistics_ = {};
}

void CUtilityTimerSingleton::Impl::ThreadProc(CSimpleThread& self) {
    ShowActivity("init");
    while (self.WaitForStop(GetSleepMs())) RunPass();
}

uint32_t CUtilityTimerSingleton::Impl::GetSleepMs() {
    const platform::TickMs now = platform::TickCount();
    CGrabSimpleCritSec grab(&listLock, "thr");
    MergePending();
    int64_t sleepMs = kLongestSleepMs;
    for (const CUtilityTimer* const timer : timers) {
        const bool needsPass = !timer->dueBase_ || timer->triggered_;
        const int64_t leftMs =
            needsPass ? 0 : int64_t{timer->intervalMs_} + 1 - static_cast<int32_t>(now - *timer->dueBase_);
        sleepMs = std::min(sleepMs, leftMs);
    }
    return static_cast<uint32_t>(std::max<int64_t>(sleepMs, kShortestSleepMs));
}

void CUtilityTimerSingleton::Impl::RunPass() {
    const platform::TickMs now = platform::TickCount();
    CGrabSimpleCritSec grab(&listLock, "thr");
    MergePending();
    // Callbacks may take timers out of the list, but only MergePending makes it longer or shorter.
    for (size_t i = 0; i < timers.size() && thread.IsRunning(); i++) {
        CUtilityTimer* timer = timers[i];
        if (timer && IsDue(*timer, now) && timer->active_) Call(*timer);
    }
}

void CUtilityTimerSingleton::Impl::MergePending() {
    std::erase(timers, nullptr);
    {
        CGrabSimpleCritSec grab(&pendingLock);
        merging.swap(pending);
    }
    for (CUtilityTimer* timer : merging) {
        if (std::ranges::find(timers, timer) != timers.end()) continue;
        timer->dueBase_.reset();
        timers.push_back(timer);
    }
    merging.clear();
}

bool CUtilityTimerSingleton::Impl::IsDue(CUtilityTimer& timer, platform::TickMs now) const {
    const int interval = timer.intervalMs_;
    if (!timer.dueBase_) {
        const auto stepMs = static_cast<platform::TickMs>(std::gcd(interval, kCommonStepMs));
        timer.dueBase_ = now + (stepMs - now % stepMs) % stepMs;
        return false;
    }
    if (timer.triggered_.exchange(false)) {
        timer.dueBase_ = now;
        return true;
    }
    if (static_cast<int32_t>(now - *timer.dueBase_) <= interval) return false;

    const int64_t catchUpMs = std::max<int64_t>(int64_t{interval} * kCatchUpIntervals, kMinCatchUpMs);
    *timer.dueBase_ += static_cast<platform::TickMs>(interval);
    if (now - *timer.dueBase_ > catchUpMs) timer.dueBase_ = now - static_cast<platform::TickMs>(catchUpMs);
    return true;
}

void CUtilityTimerSingleton::Impl::Call(CUtilityTimer& timer) {
    ShowActivity(timer.activityText_);
    current = &timer;
    const int64_t start = platform::MonotonicNs();
    RunGuarded([&timer] { timer.callback_.load()->OnTimer(&timer); });
    const int64_t duration = platform::MonotonicNs() - start;
    // The callback may have stopped and destroyed its own timer.
    if (std::exchange(current, nullptr)) {
        CUtilityTimerStatistics& statistics = timer.statistics_;
        statistics.longestCallNs = std::max(statistics.longestCallNs, duration);
        statistics.callCount++;
        statistics.totalNs += static_cast<uint64_t>(duration);
    }
    ShowActivity("run");
}

CUtilityTimerSingleton& GetUtilityTimerSingleton(UtilityTimerGroup group) {
    static CNeverDestroyed<std::vector<std::unique_ptr<CUtilityTimerSingleton>>> singletons{MakeSingletons()};
    return *singletons.Get()[static_cast<size_t>(group)];
}
