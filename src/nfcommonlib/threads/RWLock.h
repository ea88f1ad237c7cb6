#pragma once

#include <mutex>
#include <shared_mutex>
#include <string>

// Many readers or one writer. Waiting writers go before new readers. Not recursive in either mode: a thread that holds
// it must not take it again. The "where" arguments are not used.
class CRWLock {
public:
    explicit CRWLock(const char* title = "") : title_(title) {}
    CRWLock(const CRWLock&) = delete;
    CRWLock& operator=(const CRWLock&) = delete;

    void Lock(bool shared, const char* where = nullptr);
    void Unlock(bool shared);
    void LockShared(const char* where = nullptr);
    void LockExclusive(const char* where = nullptr);
    void UnlockShared() { lock_.unlock_shared(); }
    void UnlockExclusive() { lock_.unlock(); }

    void SetTitle(const char* title) { title_ = title ? title : ""; }
    const std::string& GetTitle() const { return title_; }

private:
    std::string title_;
    std::mutex gate_;  // held by whoever waits for lock_, so that readers queue behind a writer
    std::shared_mutex lock_;
};

// Hold the lock for a scope.
class CGrabRWLock {
public:
    CGrabRWLock(CRWLock& lock, bool shared, const char* where = nullptr) : lock_(lock), shared_(shared) {
        lock_.Lock(shared_, where);
    }
    ~CGrabRWLock() { lock_.Unlock(shared_); }
    CGrabRWLock(const CGrabRWLock&) = delete;
    CGrabRWLock& operator=(const CGrabRWLock&) = delete;

private:
    CRWLock& lock_;
    const bool shared_;
};
