#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <mutex>

// Locks with a title, which names the protected thing ("CTimer::mutexClientList"). Every acquisition passes a where
// text that names the caller's place ("AddTimer"). The freeze watchdog and the debug pages show both.
//
// All locks are recursive: callbacks rely on it. Where texts are literals, or at least outlive the lock.

class CSimpleMutexBase {
public:
    virtual ~CSimpleMutexBase();
    CSimpleMutexBase(const CSimpleMutexBase&) = delete;
    CSimpleMutexBase& operator=(const CSimpleMutexBase&) = delete;

    virtual void Lock(const char* where = nullptr) = 0;
    [[nodiscard]] virtual bool TryLock(const char* where = nullptr) = 0;
    virtual void Unlock() = 0;

    // The same for callers that do not care which kind of lock they hold.
    void AcquireLock(const char* where = nullptr) { Lock(where); }
    [[nodiscard]] bool TryAcquireLock(const char* where = nullptr) { return TryLock(where); }
    void ReleaseLock() { Unlock(); }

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

// For sections that may wait long: with deadlock monitoring on, waits of more than two seconds are reported.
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

// For short, frequent sections: never reports. Spinning before the sleep was measured and does not pay.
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

// Hold a lock for a scope. The lock may be absent.
class CGrabSimpleMutex {
public:
    explicit CGrabSimpleMutex(CSimpleMutex* lock, const char* where = nullptr) : lock_(lock) {
        if (lock_) lock_->AcquireLock(where);
    }
    ~CGrabSimpleMutex() {
        if (lock_) lock_->ReleaseLock();
    }
    CGrabSimpleMutex(const CGrabSimpleMutex&) = delete;
    CGrabSimpleMutex& operator=(const CGrabSimpleMutex&) = delete;

private:
    CSimpleMutex* const lock_;
};

class CGrabSimpleCritSec {
public:
    explicit CGrabSimpleCritSec(CSimpleMutexBase* lock, const char* where = nullptr) : lock_(lock) {
        if (lock_) lock_->AcquireLock(where);
    }
    ~CGrabSimpleCritSec() {
        if (lock_) lock_->ReleaseLock();
    }
    CGrabSimpleCritSec(const CGrabSimpleCritSec&) = delete;
    CGrabSimpleCritSec& operator=(const CGrabSimpleCritSec&) = delete;

private:
    CSimpleMutexBase* const lock_;
};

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
