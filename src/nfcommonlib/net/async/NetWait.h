#pragma once

#include <cstdint>

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Event.h"

// How a blocking call waits for its non-blocking connections: for the traffic of whatever got the event, and no longer
// than until the thread that runs the call, when it is given, is asked to stop.
class CNetWait {
public:
    explicit CNetWait(CSimpleThread* thread) : thread_(thread) {}

    platform::CEvent& GetEvent() { return thread_ ? thread_->GetStopEvent() : event_; }

    // False when the call should give up.
    bool Wait(uint32_t timeoutMs) {
        if (thread_) return thread_->WaitForStop(timeoutMs);
        event_.Wait(timeoutMs);
        return true;
    }

private:
    CSimpleThread* const thread_;
    platform::CEvent event_;
};
