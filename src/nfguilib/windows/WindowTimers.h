#pragma once

#include <deque>
#include <optional>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"

namespace nfgui {

class CVirtualWindow;

// Virtual windows name their timers as they like; this lends each a timer id of the physical window. Any thread.
class CWindowTimers {
public:
    struct Timer {
        CVirtualWindow* window;
        int timerId;
        int lentId;
    };

    CWindowTimers();

    std::optional<int> Lend(CVirtualWindow& window, int timerId);  // the one it has, else a free one, if any
    // Returns the ids that became free; without a timer id, all of that window.
    std::vector<int> TakeBack(const CVirtualWindow* window, std::optional<int> timerId);
    std::optional<Timer> Find(int lentId);

private:
    CSimpleMutex mutex_{"CVirtualWindowManager::timerMutex"};
    std::vector<Timer> timers_;
    std::deque<int> freeIds_;  // the longest unused first
};

}  // namespace nfgui
