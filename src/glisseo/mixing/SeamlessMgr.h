#pragma once

#include <cstdint>

// One owner of processing cores that wants to fade from one core to another.
class CSeamlessClient {
public:
    CSeamlessClient();

private:
    friend class CSeamlessMgr;
    const uint32_t id_;
    int useCount_ = 0;
};

// Lets one seamless switch of the process run at a time, as each needs double the processor time. A grant is taken over
// when it is older than 10 s. Never waits; a client belongs to one thread.
class CSeamlessMgr {
public:
    [[nodiscard]] static bool Grant(CSeamlessClient& client);  // counts; each needs its Release
    static void Release(CSeamlessClient& client);
};
