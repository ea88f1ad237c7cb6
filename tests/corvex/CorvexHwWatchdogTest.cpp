#include <vector>

#include <gtest/gtest.h>

#include "corvex/CorvexHwWatchdog.h"

namespace {

// A card that falls silent after 10 s and never comes back, over a wrap of the tick count.
TEST(AudioSilenceRule, RestartsEverythingOnceAMinute) {
    CAudioSilenceRule rule;
    std::vector<uint32_t> restarts;
    const uint32_t start = 0xFFFFFF00;
    for (uint32_t second = 0; second < 200; ++second) {
        if (rule.NeedsRestart(start + second * 1000, second <= 10)) restarts.push_back(second);
    }
    EXPECT_EQ(restarts, (std::vector<uint32_t>{25, 85, 145}));
}

}  // namespace
