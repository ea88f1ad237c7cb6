#include "nfcommonlib/threads/RWLock.h"

void CRWLock::Lock(bool shared, const char* where) {
    if (shared) {
        LockShared(where);
    } else {
        LockExclusive(where);
    }
}

void CRWLock::Unlock(bool shared) {
    if (shared) {
        UnlockShared();
    } else {
        UnlockExclusive();
    }
}

void CRWLock::LockShared(const char*) {
    const std::lock_guard queue(gate_);
    lock_.lock_shared();
}

void CRWLock::LockExclusive(const char*) {
    const std::lock_guard queue(gate_);
    lock_.lock();
}
