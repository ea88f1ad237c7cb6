#include <gtest/gtest.h>

#include "platform/sound/SoundDepth.h"

namespace platform {
namespace {

constexpr int64_t kMinuteNs = 60 * int64_t{1'000'000'000};

TEST(SoundDepth, GrowsWhileDropoutsRepeatAndSpeaksForTheMachine) {
    CSoundDepth::ForgetForTest();
    CSoundDepth depth;
    depth.Begin(1024, 192000);
    int64_t now = 0;
    const auto drop = [&](int minutesLater) {
        now += minutesLater * kMinuteNs;
        return depth.OnDropout(now);
    };
    for (int i = 0; i < 10; ++i) EXPECT_FALSE(drop(31));  // one now and then
    EXPECT_EQ(depth.GetBlocks(), 3);
    EXPECT_TRUE(drop(1));
    EXPECT_EQ(depth.GetBlocks(), 6);

    CSoundDepth next;  // the card was started again, with other blocks
    next.Begin(256, 44100);
    EXPECT_EQ(next.GetBlocks(), 6);
    next.Begin(8192, 192000);
    EXPECT_EQ(next.GetBlocks(), 3);

    EXPECT_FALSE(drop(1) || drop(1));  // each step takes three of its own
    EXPECT_TRUE(drop(1));
    EXPECT_EQ(depth.GetBlocks(), 12);
    for (int i = 0; i < 10; ++i) EXPECT_FALSE(drop(0));
    EXPECT_EQ(depth.GetBlocks(), 12);
    CSoundDepth::ForgetForTest();
}

}  // namespace
}  // namespace platform
