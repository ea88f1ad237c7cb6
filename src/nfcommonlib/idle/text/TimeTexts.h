#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/threads/Clock.h"

// Idle; text/TimeTexts.h is what runs. Times in a few forms more.

int FormatSystemTimeForFileName(char* buffer, size_t size, const platform::SystemTime& time);  // 2024-03-05_0708
std::string FormatSystemTimeCentis(const platform::SystemTime& time);                          // 2024-03-05 07:08:09.01
std::string FormatSystemTimeTenths(const platform::SystemTime& time);                          // 2024-03-05 07:08:09.0
std::string FormatGmtDateNow();  // Tue, 5 Mar 2024 07:08:09 GMT
std::string FormatLocalClock();  // 07:08:09

// Idle; CNfUptime (nfprocbase/life/Uptime.h) is what runs.
// The time since Reset as "1d 01:01:01"; the days begin anew after 365. It must be asked at least every 49 days.
class UptimeClock {
public:
    UptimeClock() { Reset(); }
    void Reset();
    std::string Format();

private:
    platform::TickMs lastTick_ = 0;
    uint64_t elapsedMs_ = 0;
};
