#pragma once

#include <cstdint>
#include <functional>
#include <memory>

// Sees to it that a stop comes to its end whatever hangs on the way: a name server, a network drive, a sound driver.
// The process has so much time from its making on. In the last quarter it may still say and save something.
class CStopLimit {
public:
    // Both run on threads of their own, while the rest of the process may go on or not. `end` ends the process, or
    // starts it again, and must need nothing that a stop destroys.
    CStopLimit(uint32_t limitMs, std::function<void()> lastWords, std::function<void()> end);

    void DropLastWords();  // what they need goes now; the process gets the rest of its time

private:
    struct State;
    const std::shared_ptr<State> state_;
};
