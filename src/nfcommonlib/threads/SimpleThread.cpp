#include "nfcommonlib/threads/SimpleThread.h"

#include <algorithm>
#include <condition_variable>
#include <exception>

#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/crash/CrashTools.h"
#include "platform/system/Process.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kStopPollMs = 10;
constexpr uint32_t kStopReportMs = 500;
constexpr uint32_t kStatusStallMs = 2000;

std::atomic<uint64_t> defaultAffinity{0};
std::atomic<size_t> defaultStackBytes{0};
std::atomic<bool> processDetaching{false};
std::atomic<ThreadFaultHook> faultHook{nullptr};

thread_local CSimpleThread* currentThread = nullptr;

}  // namespace

// One run of a body. It outlives the thread object when the body itself destroys that, or when nobody waits any more.
struct CSimpleThread::Life {
    std::mutex mutex;
    std::condition_variable changed;
    bool hasEntered = false;
    bool hasLeft = false;
    bool isAbandoned = false;  // the thread object may be gone

    void Enter() {
        const std::lock_guard guard(mutex);
        hasEntered = true;
        changed.notify_all();
    }

    void WaitForEntry() {
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return hasEntered; });
    }

    bool WaitForEnd(uint32_t timeoutMs) {
        std::unique_lock lock(mutex);
        return changed.wait_for(lock, std::chrono::milliseconds(timeoutMs), [this] { return hasLeft; });
    }
};

CSimpleThread::CSimpleThread(const char* name, CSimpleThreadHandler* handler)
    : name_(name), handler_(handler), stackBytes_(defaultStackBytes.load()), affinityMask_(defaultAffinity.load()) {
    CSimpleThreadManager::Get().Register(*this);
}

CSimpleThread::~CSimpleThread() {
    Stop();
    if (currentThread == this) {
        currentThread = nullptr;
        ClearActive();
    }
    CSimpleThreadManager::Get().Unregister(*this);
}

void CSimpleThread::SetName(const std::string& name) {
    // The watchdog reads names while it walks the registry.
    CSimpleThreadManager& registry = CSimpleThreadManager::Get();
    registry.LockRegistry();
    name_ = name;
    registry.UnlockRegistry();
}

int CSimpleThread::Start() {
    if (currentThread == this) return 1;
    const std::lock_guard guard(startStopMutex_);
    if (IsActive() && keepRunning_) return 0;
    thread_.Join();
    if (!stopEvent_.IsValid() || !handler_.load()) return 1;
    stopEvent_.Reset();
    faulted_ = false;
    keepRunning_ = true;
    life_ = std::make_shared<Life>();
    if (!thread_.Start(
            name_, [this, life = life_] { ThreadEntry(life); }, stackBytes_)) {
        keepRunning_ = false;
        return 1;
    }
    life_->WaitForEntry();
    return 0;
}

void CSimpleThread::ThreadEntry(const std::shared_ptr<Life>& life) {
    currentThread = this;
    threadId_ = platform::CurrentThreadId();
    if (priorityCode_ != 0) ApplyPriority(priorityCode_);
    if (affinityMask_ != 0) platform::SetThreadAffinity(threadId_, affinityMask_);
    Beat();
    isActive_ = true;
    life->Enter();
    RunBody();

    currentThread = nullptr;
    const std::lock_guard guard(life->mutex);
    if (!life->isAbandoned) {
        threadId_ = 0;
        isActive_ = false;
    }
    life->hasLeft = true;
    life->changed.notify_all();
}

void CSimpleThread::RunBody() {
    const bool isSound = RunGuarded([this] { handler_.load()->ThreadProc(*this); });
    // Null when the body has destroyed its thread object.
    if (!isSound && currentThread) currentThread->faulted_ = true;
}

void CSimpleThread::RequestStop() {
    keepRunning_ = false;
    stopEvent_.Set();
}

void CSimpleThread::Wake() {
    if (IsActive()) stopEvent_.Set();
}

void CSimpleThread::Stop() {
    RequestStop();
    if (currentThread == this) return;
    if (processDetaching) {
        ClearActive();
        return;
    }
    const std::lock_guard guard(startStopMutex_);
    if (!thread_.IsJoinable()) return;
    stopTick_ = platform::TickCount();
    stopping_ = true;
    keepRunning_ = false;
    WaitForEnd();
    thread_.Join();
    stopping_ = false;
}

void CSimpleThread::WaitForEnd() {
    uint32_t reportedMs = 0;
    while (!life_->WaitForEnd(kStopPollMs)) {
        const uint32_t elapsedMs = GetStopElapsed();
        if (!IsDeadlockMonitoring() || elapsedMs - reportedMs <= kStopReportMs) continue;
        const char* const activity = activityText_;
        DebugPrintf("%s waiting for shutdown for %i ms (%s)\n", name_.c_str(), static_cast<int>(elapsedMs),
                    activity ? activity : "");
        reportedMs = elapsedMs;
    }
}

void CSimpleThread::ClearActive() {
    const std::lock_guard guard(startStopMutex_);
    if (!life_) return;
    {
        const std::lock_guard lifeGuard(life_->mutex);
        life_->isAbandoned = true;
    }
    isActive_ = false;
    threadId_ = 0;
    thread_.Detach();
}

void CSimpleThread::Beat() {
    heartbeat_ = platform::TickCount();
}

bool CSimpleThread::IsRunning() {
    Beat();
    return keepRunning_;
}

bool CSimpleThread::WaitForStop(uint32_t timeoutMs) {
    lastWaitMs_ = timeoutMs;
    // A body may ask again after its stop signal was taken.
    if (keepRunning_) {
        inWait_ = true;
        lastWaitTimedOut_ = !stopEvent_.Wait(timeoutMs);
        inWait_ = false;
    }
    return IsRunning();
}

void CSimpleThread::SetPriority(int code) {
    const bool isActual = IsActualPriority(code);
    if (!IsActive()) {
        priorityCode_ = code;
        appliedPriority_ = WindowsPriorityLevel(code);
        return;
    }
    // A base priority is for this run only.
    if (!isActual) priorityCode_ = code;
    ApplyPriority(code);
}

void CSimpleThread::ApplyPriority(int code) {
    SetThreadPriorityCode(threadId_, code);
    const bool isActual = IsActualPriority(code) && CActualThreadPriority::Get().IsSupported();
    appliedPriority_ = isActual ? code : WindowsPriorityLevel(code);
}

void CSimpleThread::SetAffinityMask(uint64_t mask) {
    if (mask == 0) return;
    affinityMask_ = mask;
    if (IsActive()) platform::SetThreadAffinity(threadId_, mask);
}

void CSimpleThread::SetFreezeLimits(int limitMs, int graceMs) {
    freezeLimitMs_ = limitMs;
    freezeGraceMs_ = graceMs;
}

uint32_t CSimpleThread::GetStopElapsed() const {
    return IsStopping() ? platform::TickCount() - stopTick_ : 0;
}

CSimpleThreadManager& CSimpleThreadManager::Get() {
    static CNeverDestroyed<CSimpleThreadManager> manager;
    return manager.Get();
}

void CSimpleThreadManager::Register(CSimpleThread& thread) {
    const std::lock_guard guard(mutex_);
    thread.registryEntry_ = threads_.insert(threads_.end(), &thread);
}

void CSimpleThreadManager::Unregister(CSimpleThread& thread) {
    const std::lock_guard guard(mutex_);
    threads_.erase(thread.registryEntry_);
}

void CSimpleThreadManager::ApplyDefaultAffinity() {
    const std::lock_guard guard(mutex_);
    for (CSimpleThread* const thread : threads_) {
        if (thread->GetAffinityMask() == 0) thread->SetAffinityMask(defaultAffinity);
    }
}

void CSimpleThreadManager::PrimeKill() {
    std::vector<std::string> names;
    {
        const std::lock_guard guard(mutex_);
        for (CSimpleThread* const thread : threads_) {
            thread->RequestStop();
            names.push_back(thread->GetName());
        }
    }
    // Printing may take locks, which nobody does while holding the registry's.
    for (const std::string& name : names) DebugPrintf("primekill %s\n", name.c_str());
}

bool CSimpleThreadManager::GetExternalThreads(std::vector<ThreadListEntry>& out) {
    if (!ListProcessThreads(platform::CurrentProcessId(), out)) return false;
    const std::lock_guard guard(mutex_);
    std::erase_if(out, [this](const ThreadListEntry& entry) {
        return std::any_of(threads_.begin(), threads_.end(), [&entry](const CSimpleThread* thread) {
            return thread->IsActive() && thread->GetThreadId() == entry.threadId;
        });
    });
    return true;
}

std::vector<std::string> CSimpleThreadManager::GetNamesOfStopping() {
    const std::lock_guard guard(mutex_);
    std::vector<std::string> names;
    for (const CSimpleThread* const thread : threads_) {
        if (thread->IsStopping()) names.push_back(thread->GetName());
    }
    return names;
}

bool RunGuarded(const std::function<void()>& work) {
    const auto report = [](const char* what) {
        char name[256];
        if (currentThread) {
            platform::FormatBuffer(name, sizeof name, "%s", currentThread->GetName().c_str());
        } else {
            platform::GetCurrentThreadName(name, sizeof name);
        }
        const char* const activity = currentThread ? currentThread->GetActivityText() : nullptr;
        DebugPrintf("exception in thread %s: %s\n", name, what);
        if (const ThreadFaultHook hook = faultHook) hook(name, activity, what);
    };
    try {
        work();
        return true;
    } catch (const std::exception& exception) {
        report(exception.what());
    } catch (...) {
        report("unknown exception");
    }
    return false;
}

void SetThreadActivity(const char* text) {
    if (currentThread) currentThread->activityText_ = text;
}

void ReportThreadProgress() {
    if (currentThread) currentThread->Beat();
}

const CSimpleThread* GetCurrentSimpleThread() {
    return currentThread;
}

void SetDefaultThreadAffinity(uint64_t mask) {
    defaultAffinity = mask;
}

uint64_t GetDefaultThreadAffinity() {
    return defaultAffinity;
}

void PrimeKillAllThreads() {
    CSimpleThreadManager::Get().PrimeKill();
}

void SetThreadFaultHook(ThreadFaultHook hook) {
    faultHook = hook;
}

// --- Idle: no program switches these on ---

bool CSimpleThread::StopWithTimeout(uint32_t timeoutMs) {
    RequestStop();
    if (currentThread == this) return false;
    std::shared_ptr<Life> life;
    {
        const std::lock_guard guard(startStopMutex_);
        life = life_;
    }
    return !life || life->WaitForEnd(timeoutMs);
}

std::vector<std::string> CSimpleThreadManager::GetStatusLines() {
    const std::lock_guard guard(mutex_);
    const auto activeCount =
        std::count_if(threads_.begin(), threads_.end(), [](const CSimpleThread* thread) { return thread->IsActive(); });
    std::vector<std::string> lines = {"Threads: " + std::to_string(threads_.size()) + " (" +
                                      std::to_string(activeCount) + " active)"};
    for (const CSimpleThread* const thread : threads_) {
        const uint32_t heartbeat = thread->GetHeartbeat();  // before the clock, since the body goes on
        const uint32_t ageMs = platform::TickCount() - heartbeat;
        if (!thread->IsActive() || ageMs <= kStatusStallMs) continue;
        lines.push_back("STALLED: " + thread->GetName() + " (" + std::to_string(ageMs) + ")");
    }
    return lines;
}

void SetDefaultThreadStackSize(size_t bytes) {
    defaultStackBytes = bytes;
}

void SetProcessDetaching(bool detaching) {
    processDetaching = detaching;
}
