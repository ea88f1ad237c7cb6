#pragma once

#include <algorithm>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"

// Guards everything about routing but delivery: who is connected, who is told, titles and rates. One lock for all,
// since a notice may lead a client to connect elsewhere. Audio threads never take it.
CSimpleCritSec& NfRoutingLock();

class CNfRoutingGuard : public CGrabSimpleCritSec {
public:
    explicit CNfRoutingGuard(const char* where) : CGrabSimpleCritSec(&NfRoutingLock(), where) {}
};

// Calls everyone in a list that the calls may change: who has left it by then is not called.
template <class T, class Call>
void NfCallEach(const std::vector<T*>& list, Call&& call) {
    for (T* const item : std::vector<T*>(list)) {
        if (std::ranges::find(list, item) != list.end()) call(item);
    }
}
