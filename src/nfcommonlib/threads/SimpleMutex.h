#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <mutex>

// Which lock? Whatever an audio, timer or link thread may wait for gets one of these, so that the freeze watchdog sees
// it and can tell who holds up whom: CSimpleMutex where the holder may take long, CSimpleCritSec for short, frequent
// sections. A plain std::mutex guards leaf data: while it is held, nothing is called out, waited for or locked.
// CRWLock (RWLock.h) is for lists that many walk and few change; the watchdog doesn't see it.
//
// A lock has a title, which names the protected thing ("CTimer::mutexClientList"), and every acquisition passes a where
// text that names the caller's place ("AddTimer"): a literal, or a text that outlives the lock. Both kinds are
// recursive, since callbacks rely on it.

class CSimpleMutexBase {
public:
    virtual ~CSimpleMutexBase();
    CSimpleMutexBase(const CSimpleMutexBase&) = delete;
    CSimpleMutexBase& operator=(const CSimpleMutexBase&) = delete;

    virtual void Lock(const char* where = nullptr) = 0;
    [[nodiscard]] virtual bool TryLock(const char* where = nullptr) = 0;
    virtual void Unlock() = 0;

    // Keeps 255 characters.
    void SetTitle(const char* title);
    const char* GetTitle() const { return title_; }

    // What the freeze watchdog asks from its own thread; a value may be a moment old.
    const char* GetOwnerWhere() const { return ownerWhere_.load(std::memory_order_relaxed); }  // "" when free
    const char* GetWaitingWhere() const;                                                       // of the latest, or null
    bool IsWaiting() const { return waiterCount_.load(std::memory_order_relaxed) > 0; }
    // How long threads have been waiting without any of them getting the lock, in ms.
    uint32_t GetWaitTime() const;

    uint32_t reportCounter = 0;  // of the freeze watchdog, for its current episode

    // --- Idle: no program switches these on ---
    void AcquireLock(const char* where = nullptr) { Lock(where); }
    [[nodiscard]] bool TryAcquireLock(const char* where = nullptr) { return TryLock(where); }
    void ReleaseLock() { Unlock(); }

protected:
    explicit CSimpleMutexBase(const char* title);

    void BeginWait(const char* where);
    void EndWait();
    void SetOwnerWhere(const char* where) { ownerWhere_.store(where, std::memory_order_relaxed); }

private:
    friend class CSimpleMutexManager;

    char title_[256] = "";
    std::atomic<const char*> ownerWhere_{""};
    std::atomic<const char*> waitingWhere_{nullptr};
    std::atomic<uint32_t> waitStart_{0};  // tick
    std::atomic<int> waiterCount_{0};
    std::list<CSimpleMutexBase*>::iterator registryEntry_;
};

// With deadlock monitoring on, waits of more than two seconds are reported.
// The destructor waits until the holder has released it.
class CSimpleMutex : public CSimpleMutexBase {
public:
    explicit CSimpleMutex(const char* title = "");
    ~CSimpleMutex() override;

    void Lock(const char* where = nullptr) override;
    [[nodiscard]] bool TryLock(const char* where = nullptr) override;
    void Unlock() override;

    // Off for locks that the reporting itself needs.
    void SetMonitored(bool on) { monitored_ = on; }

private:
    void LockMonitored(const char* where);

    std::recursive_timed_mutex mutex_;
    std::atomic<bool> monitored_{true};
};

// Reports no waits. Spinning before the sleep was measured and does not pay.
class CSimpleCritSec : public CSimpleMutexBase {
public:
    explicit CSimpleCritSec(const char* title = "");
    ~CSimpleCritSec() override;

    void Lock(const char* where = nullptr) override;
    [[nodiscard]] bool TryLock(const char* where = nullptr) override;
    void Unlock() override;

private:
    std::recursive_mutex mutex_;
};

// Holds a lock of either kind for a scope. The lock may be absent.
class CGrabSimpleCritSec {
public:
    explicit CGrabSimpleCritSec(CSimpleMutexBase* lock, const char* where = nullptr) : lock_(lock) {
        if (lock_) lock_->Lock(where);
    }
    ~CGrabSimpleCritSec() {
        if (lock_) lock_->Unlock();
    }
    CGrabSimpleCritSec(const CGrabSimpleCritSec&) = delete;
    CGrabSimpleCritSec& operator=(const CGrabSimpleCritSec&) = delete;

private:
    CSimpleMutexBase* const lock_;
};
using CGrabSimpleMutex = CGrabSimpleCritSec;

// All live locks, in the order in which they were built. No other lock is taken while this one's own is held.
class CSimpleMutexManager {
public:
    static CSimpleMutexManager& Get();

    void Register(CSimpleMutexBase& lock);
    void Unregister(CSimpleMutexBase& lock);

    // For walks over the list.
    void LockRegistry() { mutex_.lock(); }
    void UnlockRegistry() { mutex_.unlock(); }
    const std::list<CSimpleMutexBase*>& GetList() const { return locks_; }

private:
    std::mutex mutex_;
    std::list<CSimpleMutexBase*> locks_;
};
