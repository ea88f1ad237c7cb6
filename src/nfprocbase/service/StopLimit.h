#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>

#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"

// Sees to it that a stop comes to its end whatever hangs on the way: a name server, a network drive, a sound driver.
// The process has so much time from its making on. In the last quarter it may still say and save something; then it
// ends with the status that it would have had.
class CStopLimit {
public:
    // lastWords runs on a thread of its own, while the rest of the process may go on or not.
    CStopLimit(uint32_t limitMs, int exitStatus, std::function<void()> lastWords);

    void DropLastWords();  // what they need goes now; the limit holds on

private:
    struct State;
    const std::shared_ptr<State> state_;
};

// The same for a request that comes while the program still starts, which nobody answers before it runs. While it
// lives.
class CStartLimit {
public:
    CStartLimit(uint32_t limitMs, const std::atomic<bool>& isStopRequested);
    ~CStartLimit();

private:
    platform::CEvent hasStarted_{platform::ResetMode::Manual};
    platform::CThread thread_;
};
