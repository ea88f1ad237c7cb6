#pragma once

#include <atomic>
#include <cstdint>

// How long the engine has been up, and when that is worth a line in the log: after 3 and 10 s, 1 and 10 minutes, an
// hour, a day and a week, then every 30 days. Ticks wrap after 49 days, so long times only count as "long".
class CNfUptime {
public:
    void Start(uint32_t nowTick);
    void Reset() { isStarted_ = false; }

    bool IsAtLeast(uint32_t nowTick, uint32_t ms, uint32_t& remainingMs);  // any thread

    // The number of the milestone that has just been reached, from 1; 0 when none was. One thread.
    int CheckMilestone(uint32_t nowTick);

private:
    uint32_t Elapsed(uint32_t nowTick);  // ms, the largest value from 12 days on

    std::atomic<bool> isStarted_{false};
    std::atomic<bool> isLong_{false};
    std::atomic<uint32_t> base_{0};
    int milestone_ = 0;
    uint32_t monthBase_ = 0;
};
