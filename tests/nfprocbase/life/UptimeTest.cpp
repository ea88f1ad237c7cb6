#include <vector>

#include <gtest/gtest.h>

#include "nfprocbase/life/Uptime.h"

namespace {

constexpr uint64_t kSecond = 1000, kMinute = 60 * kSecond, kHour = 60 * kMinute, kDay = 24 * kHour;

// Looked at every minute for 100 days, in which the tick count wraps twice.
TEST(Uptime, MilestonesOfAYearOnTheAir) {
    CNfUptime uptime;
    const uint32_t start = 0xFFFFF000;
    uptime.Start(start);
    std::vector<uint64_t> reached;
    for (uint64_t ms = 0; ms < 100 * kDay; ms += kMinute / 20) {
        if (uptime.CheckMilestone(start + static_cast<uint32_t>(ms)) != 0) reached.push_back(ms / kSecond);
    }
    const uint64_t week = 7 * kDay / kSecond, month = 30 * kDay / kSecond;
    EXPECT_EQ(reached, (std::vector<uint64_t>{3, 12, 60, 600, 3600, 86400, week, week + month + 3, week + 2 * month + 6,
                                              week + 3 * month + 9}));
    uint32_t remaining = 1;
    EXPECT_TRUE(uptime.IsAtLeast(start + 5, 30000, remaining));  // the tick count of the first seconds again
    EXPECT_EQ(remaining, 0u);
}

}  // namespace
