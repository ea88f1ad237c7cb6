#include <gtest/gtest.h>

#include "nfcommonlib/text/TimeTexts.h"

using platform::SystemTime;

TEST(TimeTexts, Formats) {
    const SystemTime time = {
        .year = 2024, .month = 3, .dayOfWeek = 2, .day = 5, .hour = 7, .minute = 8, .second = 9, .milliseconds = 10};
    const auto format = [&](auto formatter) {
        char buffer[32];
        formatter(buffer, sizeof buffer, time);
        return std::string(buffer);
    };
    EXPECT_EQ(format(FormatSystemTime), "2024-03-05 07:08:09");
    EXPECT_EQ(format(FormatSystemTimeMinutes), "2024-03-05 07:08");
    EXPECT_EQ(format(FormatSystemTimeCompact), "2024-03-05_070809");
    EXPECT_EQ(FormatSystemTimeMs(time), "2024-03-05 07:08:09.010");
    char small[5];
    EXPECT_EQ(FormatSystemTime(small, sizeof small, time), -1);
    EXPECT_STREQ(small, "2024");
}

TEST(TimeTexts, Durations) {
    const struct {
        int64_t seconds;
        const char* text;
    } kCases[] = {{0, "-"},       {59, "59s"},           {60, "1m"},          {3599, "59m"},
                  {86399, "23h"}, {364 * 86400, "364d"}, {400 * 86400, "1y"}, {800 * 86400, "2y"}};
    for (const auto& entry : kCases) EXPECT_EQ(FormatDuration(entry.seconds * 10'000'000), entry.text);
}

TEST(TimeTexts, Parses) {
    SystemTime time;
    ASSERT_TRUE(ParseDateTime("2024-02-29 23:59:58.123", time));
    EXPECT_EQ(FormatSystemTimeMs(time), "2024-02-29 23:59:58.000");
    EXPECT_EQ(ParseDateTimeToFileTime("1970-01-01 00:00:01"), 116'444'736'010'000'000);

    EXPECT_TRUE(ParseDateTime("2024-02-30 24:00:00", time));
    EXPECT_EQ(ParseDateTimeToFileTime("2024-02-30 23:00:00"), 0);
    EXPECT_EQ(ParseDateTimeToFileTime("2024-02-28 24:00:00"), 0);
    for (const char* text : {"", "1949-01-01 00:00:00", "2024-13-01 00:00:00", "2024-01-01", "2024-01-01 10:61:00",
                             "2024-01-01 10:10:60", "2024-01-01 10"}) {
        EXPECT_FALSE(ParseDateTime(text, time)) << text;
    }
}
