#include "newframeworklib/params/NfLocks.h"

#include "nfcommonlib/threads/NeverDestroyed.h"

CSimpleCritSec& NfTextLock() {
    static CNeverDestroyed<CSimpleCritSec> lock("global mutexNfParameterText");
    return lock.Get();
}

CSimpleMutex& NfMultistringLock() {
    static CNeverDestroyed<CSimpleMutex> lock("global mutexNfMultiString");
    return lock.Get();
}

CRWLock& NfCallbackListLock() {
    static CNeverDestroyed<CRWLock> lock("global rwlockNfParameterCallbacks");
    return lock.Get();
}
