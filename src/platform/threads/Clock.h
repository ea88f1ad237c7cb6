#pragma once

#include <cstdint>

// Clocks of the system. Ticks are milliseconds in 32 bits that wrap after 49.7 days; compare them by their
// unsigned difference only.
namespace platform {

using TickMs = uint32_t;

TickMs TickCount();

// Moves all ticks by this much, so that tests can cross the wrap.
void SetTickOffsetForTest(TickMs offset);

// Ticks stand still but for that offset, so that no test depends on how busy the machine is.
void StopTicksForTest(bool stop);

// Monotonic time, for measuring.
int64_t MonotonicUs();
int64_t MonotonicNs();

// 100 ns units since 1601-01-01 00:00 UTC, the form in which stored and sent times are kept.
int64_t FileTimeNow();
inline constexpr int64_t kFileTimePerSecond = 10'000'000;
inline constexpr int64_t kUnixEpochAsFileTime = 116'444'736'000'000'000;

// Moves the calendar by this much, so that tests can live through weeks.
void SetCalendarOffsetForTest(int64_t fileTime);

// Broken-down calendar time with the fields that texts and stored forms use. dayOfWeek 0 is Sunday.
struct SystemTime {
    int year = 1601, month = 1, dayOfWeek = 1, day = 1, hour = 0, minute = 0, second = 0, milliseconds = 0;
    bool operator==(const SystemTime&) const = default;
};

SystemTime UtcTimeNow();
SystemTime LocalTimeNow();
SystemTime LastKnownLocalTime();  // the same without a look at the time zone, which takes locks; for crash handlers
SystemTime FileTimeToSystemTime(int64_t fileTime);
int64_t SystemTimeToFileTime(const SystemTime& time);  // ignores dayOfWeek

// Local time is UTC plus today's difference, also for past and coming days.
int64_t LocalOffsetFileTime();

// The same for audio threads, which must not wait: what any other thread was told last. Somebody has to ask now and
// then, or the change to summer time passes unnoticed.
int64_t KnownLocalOffsetFileTime();

void SleepMs(uint32_t ms);

// Sleeps until the monotonic clock reads this value; returns at once when it has passed.
void SleepUntilNs(int64_t monotonicNs);

}  // namespace platform
