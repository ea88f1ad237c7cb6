#pragma once

#include "nfcommonlib/threads/RWLock.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Locks that all parameters share. None of them is held while a callback or an object client runs.

CSimpleCritSec& NfTextLock();       // value texts, titles, aux bytes, option texts, grey conditions
CSimpleMutex& NfMultistringLock();  // which item list a parameter has
CRWLock& NfCallbackListLock();      // who is in the callback lists

class CNfTextGuard : public CGrabSimpleCritSec {
public:
    explicit CNfTextGuard(const char* where) : CGrabSimpleCritSec(&NfTextLock(), where) {}
};
