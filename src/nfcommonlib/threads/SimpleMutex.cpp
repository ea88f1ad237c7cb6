#include "nfcommonlib/threads/SimpleMutex.h"

#include <chrono>

#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"
#include "platform/threads/InheritPriority.h"

namespace {

constexpr const char* kUnnamedPlace = "def";

const char* PlaceText(const char* where) {
    return where ? where : kUnnamedPlace;
}

template <class Mutex>
bool TryFirst(Mutex& mutex) {
    if (!mutex.try_lock()) return false;
#ifdef __SANITIZE_THREAD__
    // It learns the order of locks from plain waits alone, neither from tries nor from waits with a time limit.
    mutex.unlock();
    mutex.lock();
#endif
    return true;
}

}  // namespace

CSimpleMutexBase::CSimpleMutexBase(const char* title) {
    SetTitle(title);
    CSimpleMutexManager::Get().Register(*this);
}

CSimpleMutexBase::~CSimpleMutexBase() {
    CSimpleMutexManager::Get().Unregister(*this);
}

void CSimpleMutexBase::SetTitle(const char* title) {
    // The watchdog reads titles while it walks the registry.
    CSimpleMutexManager& registry = CSimpleMutexManager::Get();
    registry.LockRegistry();
    platform::FormatBuffer(title_, sizeof title_, "%s", title ? title : "");
    registry.UnlockRegistry();
}

const char* CSimpleMutexBase::GetWaitingWhere() const {
    return IsWaiting() ? waitingWhere_.load(std::memory_order_relaxed) : nullptr;
}

uint32_t CSimpleMutexBase::GetWaitTime() const {
    if (!IsWaiting()) return 0;
    // Read before the clock: a start that moved on since would give an endless time.
    const uint32_t start = waitStart_.load(std::memory_order_acquire);
    return platform::TickCount() - start;
}

void CSimpleMutexBase::BeginWait(const char* where) {
    if (!IsWaiting()) waitStart_.store(platform::TickCount(), std::memory_order_relaxed);
    waitingWhere_.store(where, std::memory_order_relaxed);
    waiterCount_.fetch_add(1, std::memory_order_relaxed);
}

void CSimpleMutexBase::EndWait() {
    // For those who still wait the time begins anew, so that a lock in steady use never counts as stalled.
    waitStart_.store(platform::TickCount(), std::memory_order_relaxed);
    waiterCount_.fetch_sub(1, std::memory_order_relaxed);
}

CSimpleMutex::CSimpleMutex(const char* title) : CSimpleMutexBase(title) {}

CSimpleMutex::~CSimpleMutex() {
    Lock("~CSimpleMutex");
    Unlock();
}

void CSimpleMutex::Lock(const char* where) {
    const char* const place = PlaceText(where);
    if (!TryFirst(mutex_)) {
        BeginWait(place);
        if (monitored_ && IsDeadlockMonitoring()) {
            LockMonitored(place);
        } else {
            mutex_.lock();
        }
        EndWait();
    }
    SetOwnerWhere(place);
}

void CSimpleMutex::LockMonitored(const char* where) {
    char text[256];
    platform::FormatBuffer(text, sizeof text, "MTX %s, WT: %s, OWN: %s", GetTitle(), where, GetOwnerWhere());
    const auto wait = [this](uint32_t timeoutMs) {
        // The steady clock's form of this wait is unknown to GCC 12's thread sanitizer. A clock that is set meanwhile
        // only shifts one report.
        const auto until = std::chrono::system_clock::now() + std::chrono::milliseconds(timeoutMs);
        return mutex_.try_lock_until(until) ? WaitResult::Acquired : WaitResult::TimedOut;
    };
    WaitWithStallReports(wait, text);
}

bool CSimpleMutex::TryLock(const char* where) {
    if (!mutex_.try_lock()) return false;
    SetOwnerWhere(PlaceText(where));
    return true;
}

void CSimpleMutex::Unlock() {
    SetOwnerWhere("");
    mutex_.unlock();
}

CSimpleCritSec::CSimpleCritSec(const char* title) : CSimpleMutexBase(title) {
    platform::InheritPriority(mutex_);
}

CSimpleCritSec::~CSimpleCritSec() {
    Lock("~CSimpleCritSec");
    Unlock();
}

void CSimpleCritSec::Lock(const char* where) {
    if (!TryFirst(mutex_)) {
        BeginWait(where);
        mutex_.lock();
        EndWait();
    }
    SetOwnerWhere(PlaceText(where));
}

bool CSimpleCritSec::TryLock(const char* where) {
    if (!mutex_.try_lock()) return false;
    SetOwnerWhere(PlaceText(where));
    return true;
}

void CSimpleCritSec::Unlock() {
    SetOwnerWhere("");
    mutex_.unlock();
}

CSimpleMutexManager& CSimpleMutexManager::Get() {
    static CNeverDestroyed<CSimpleMutexManager> manager;
    return manager.Get();
}

void CSimpleMutexManager::Register(CSimpleMutexBase& lock) {
    const std::lock_guard guard(mutex_);
    lock.registryEntry_ = locks_.insert(locks_.end(), &lock);
}

void CSimpleMutexManager::Unregister(CSimpleMutexBase& lock) {
    const std::lock_guard guard(mutex_);
    locks_.erase(lock.registryEntry_);
}
