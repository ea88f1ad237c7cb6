#include <cstdlib>
#include <ctime>

#include <gtest/gtest.h>

#include "platform/threads/Clock.h"

namespace platform {
namespace {

TEST(Clock, TicksWrap) {
    const int64_t startUs = MonotonicUs();
    StopTicksForTest(true);
    SetTickOffsetForTest(0u - TickCount() - 5);
    const TickMs before = TickCount();
    StopTicksForTest(false);
    SleepMs(20);
    const TickMs after = TickCount();
    SetTickOffsetForTest(0);
    EXPECT_GT(before, after);
    EXPECT_GE(after - before, 19u);
    EXPECT_LE(after - before, (MonotonicUs() - startUs) / 1000 + 1);
}

TEST(Clock, ConvertsCalendarTimes) {
    struct Case {
        int64_t fileTime;
        SystemTime time;
    };
    // The first three are known from other systems: the epochs and a leap day.
    const Case cases[] = {
        {0, {1601, 1, 1, 1, 0, 0, 0, 0}},
        {116'444'736'000'000'000, {1970, 1, 4, 1, 0, 0, 0, 0}},
        {125'963'423'999'990'000, {2000, 2, 2, 29, 23, 59, 59, 999}},
        {133'800'768'000'000'000, {2024, 12, 2, 31, 0, 0, 0, 0}},
    };
    for (const Case& test : cases) {
        EXPECT_EQ(FileTimeToSystemTime(test.fileTime), test.time) << test.fileTime;
        EXPECT_EQ(SystemTimeToFileTime(test.time), test.fileTime);
    }
    EXPECT_EQ(SystemTimeToFileTime({.year = 2023, .month = 2, .day = 29}), 0);
}

TEST(Clock, KnowsTheLocalOffsetThatWasAskedForLast) {
    constexpr int64_t kSecond = 10'000'000;
    const int64_t before = LocalOffsetFileTime(), nowWithoutOffset = FileTimeNow();
    setenv("TZ", "TST-5:45", 1);
    EXPECT_EQ(KnownLocalOffsetFileTime(), before);
    SetCalendarOffsetForTest(10 * kSecond);  // the zone is looked up once a second
    EXPECT_EQ(LocalOffsetFileTime(), (5 * 60 + 45) * 60 * kSecond);
    EXPECT_EQ(KnownLocalOffsetFileTime(), (5 * 60 + 45) * 60 * kSecond);

    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    const int64_t summer = SystemTimeToFileTime({.year = 2027, .month = 3, .day = 28, .hour = 1});
    SetCalendarOffsetForTest(summer - 30 * kSecond - nowWithoutOffset);
    EXPECT_EQ(LocalOffsetFileTime(), 3600 * kSecond);
    SetCalendarOffsetForTest(summer - kSecond / 2 - nowWithoutOffset);
    EXPECT_EQ(KnownLocalOffsetFileTime(), 7200 * kSecond) << "for what is on the air after the change";
    unsetenv("TZ");
    SetCalendarOffsetForTest(20 * kSecond);
    EXPECT_EQ(LocalOffsetFileTime(), before);
    SetCalendarOffsetForTest(0);
}

TEST(Clock, SleepsUntilAGivenTime) {
    const int64_t end = MonotonicNs() + 10'000'000;
    SleepUntilNs(end);
    EXPECT_GE(MonotonicNs(), end);
    SleepUntilNs(end);  // has passed
    SleepUntilNs(-1);
}

}  // namespace
}  // namespace platform
