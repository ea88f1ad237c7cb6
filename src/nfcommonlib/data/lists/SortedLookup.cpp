#include "nfcommonlib/data/lists/SortedLookup.h"

#include "nfcommonlib/threads/NeverDestroyed.h"

CSimpleCritSec& GetLookupLock() {
    static CNeverDestroyed<CSimpleCritSec> lock{"mutexBsmInit"};
    return lock.Get();
}
