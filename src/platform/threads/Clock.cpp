#include "platform/threads/Clock.h"

#include <atomic>
#include <chrono>

#include <time.h>

#include "platform/system/TimeZones.h"

namespace platform {
namespace {

constexpr int64_t kFileTimePerMs = 10'000;
constexpr std::chrono::sys_days kFileTimeEpoch = std::chrono::year{1601} / 1 / 1;
constexpr int64_t kNsPerSecond = 1'000'000'000;

std::atomic<TickMs> tickOffset{0};
std::atomic<bool> areTicksStopped{false};
std::atomic<TickMs> stoppedTick{0};
std::atomic<int64_t> calendarOffset{0};

std::atomic<int64_t> localOffsetSeconds{0};

// What was found last, with what holds from the next full minute on: clocks change then.
struct KnownOffset {
    int32_t nextMinute = 0;
    int16_t minutes = 0, minutesThen = 0;
};
std::atomic<KnownOffset> knownOffset{KnownOffset()};
static_assert(std::atomic<KnownOffset>::is_always_lock_free);

int64_t UnixSecondsNow() {
    return (FileTimeNow() - kUnixEpochAsFileTime) / kFileTimePerSecond;
}

// Asks the system once a second, since that reads the time zone's file.
int64_t LocalOffsetSeconds(int64_t unixSeconds) {
    static std::atomic<int64_t> askedAt{-1};
    if (askedAt.load(std::memory_order_acquire) != unixSeconds) {
        const int64_t nextMinute = unixSeconds / 60 + 1;
        const auto ask = [](int64_t moment) {
            return GetTimeZoneOffsetAt(kUnixEpochAsFileTime + moment * kFileTimePerSecond) / kFileTimePerSecond;
        };
        const int64_t now = ask(unixSeconds), then = ask(nextMinute * 60);
        localOffsetSeconds.store(now, std::memory_order_relaxed);
        knownOffset = KnownOffset{static_cast<int32_t>(nextMinute), static_cast<int16_t>(now / 60),
                                  static_cast<int16_t>(then / 60)};
        askedAt.store(unixSeconds, std::memory_order_release);
    }
    return localOffsetSeconds.load(std::memory_order_relaxed);
}

}  // namespace

// By the computer's own quartz. The system's other monotonic clock runs up to a tenth too fast or too slow while a time
// service corrects the calendar, and a sound card would seem to have lost its rate.
int64_t MonotonicNs() {
    timespec now;
    clock_gettime(CLOCK_MONOTONIC_RAW, &now);
    return now.tv_sec * kNsPerSecond + now.tv_nsec;
}

int64_t MonotonicUs() {
    return MonotonicNs() / 1000;
}

TickMs TickCount() {
    const TickMs tick = areTicksStopped.load(std::memory_order_acquire)
                            ? stoppedTick.load(std::memory_order_relaxed)
                            : static_cast<TickMs>(MonotonicNs() / 1'000'000);
    return tick + tickOffset.load(std::memory_order_relaxed);
}

void SetTickOffsetForTest(TickMs offset) {
    tickOffset = offset;
}

void StopTicksForTest(bool stop) {
    stoppedTick = static_cast<TickMs>(MonotonicNs() / 1'000'000);
    areTicksStopped = stop;
}

int64_t FileTimeNow() {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return kUnixEpochAsFileTime + now.tv_sec * kFileTimePerSecond + now.tv_nsec / 100 +
           calendarOffset.load(std::memory_order_relaxed);
}

void SetCalendarOffsetForTest(int64_t fileTime) {
    calendarOffset = fileTime;
}

int64_t LocalOffsetFileTime() {
    return LocalOffsetSeconds(UnixSecondsNow()) * kFileTimePerSecond;
}

int64_t KnownLocalOffsetFileTime() {
    const KnownOffset known = knownOffset;
    // Audio threads work ahead: what they make now goes on the air within the next second.
    const bool hasTurned = (UnixSecondsNow() + 1) / 60 >= known.nextMinute;
    return (hasTurned ? known.minutesThen : known.minutes) * 60 * kFileTimePerSecond;
}

SystemTime UtcTimeNow() {
    return FileTimeToSystemTime(FileTimeNow());
}

SystemTime LocalTimeNow() {
    return FileTimeToSystemTime(FileTimeNow() + LocalOffsetFileTime());
}

SystemTime LastKnownLocalTime() {
    return FileTimeToSystemTime(FileTimeNow() + KnownLocalOffsetFileTime());
}

SystemTime FileTimeToSystemTime(int64_t fileTime) {
    using namespace std::chrono;
    const milliseconds sinceEpoch{fileTime / kFileTimePerMs};
    const sys_days day = kFileTimeEpoch + floor<days>(sinceEpoch);
    const year_month_day date{day};
    const hh_mm_ss time{sinceEpoch - floor<days>(sinceEpoch)};
    return {.year = static_cast<int>(date.year()),
            .month = static_cast<int>(static_cast<unsigned>(date.month())),
            .dayOfWeek = static_cast<int>(weekday{day}.c_encoding()),
            .day = static_cast<int>(static_cast<unsigned>(date.day())),
            .hour = static_cast<int>(time.hours().count()),
            .minute = static_cast<int>(time.minutes().count()),
            .second = static_cast<int>(time.seconds().count()),
            .milliseconds = static_cast<int>(time.subseconds().count())};
}

int64_t SystemTimeToFileTime(const SystemTime& time) {
    using namespace std::chrono;
    const year_month_day date{year{time.year}, month(time.month), day(time.day)};
    if (!date.ok()) return 0;
    const milliseconds sinceEpoch = (sys_days{date} - kFileTimeEpoch) + hours{time.hour} + minutes{time.minute} +
                                    seconds{time.second} + milliseconds{time.milliseconds};
    return sinceEpoch.count() * kFileTimePerMs;
}

void SleepMs(uint32_t ms) {
    SleepUntilNs(MonotonicNs() + ms * int64_t{1'000'000});
}

void SleepUntilNs(int64_t monotonicNs) {
    for (int64_t leftNs; (leftNs = monotonicNs - MonotonicNs()) > 0;) {
        const timespec left = {leftNs / kNsPerSecond, leftNs % kNsPerSecond};
        clock_nanosleep(CLOCK_MONOTONIC, 0, &left, nullptr);  // there is no waiting for the raw clock
    }
}

}  // namespace platform
