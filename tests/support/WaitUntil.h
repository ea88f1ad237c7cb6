#pragma once

#include "platform/threads/Clock.h"

// For what another thread does in its own time. The limit only ends a test that has failed; a busy machine needs longer
// than anybody would guess.
template <class Condition>
bool WaitUntil(Condition condition, int limitMs = 20000) {
    for (int i = 0; i < limitMs; ++i) {
        if (condition()) return true;
        platform::SleepMs(1);
    }
    return condition();
}
