#include <gtest/gtest.h>

#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "platform/threads/Clock.h"

TEST(DraggedTimestamp, AgesAndDrags) {
    CDraggedTimestamp stamp;
    EXPECT_EQ(stamp.GetAge(1), 0x40000000);
    EXPECT_FALSE(stamp.IsYoungerThan(1, INT32_MAX));
    stamp.Set(0);
    EXPECT_TRUE(stamp.IsSet());

    constexpr uint32_t kStart = 0xFFFFFF00;  // ages cross the wrap
    stamp.Set(kStart);
    EXPECT_EQ(stamp.GetAge(kStart + 1000), 950);
    EXPECT_EQ(stamp.GetAge(kStart + 10), -40);
    EXPECT_TRUE(stamp.IsYoungerThan(kStart + 1000, 951));
    const uint32_t late = kStart + 0x40000000 + 100;
    EXPECT_EQ(stamp.GetAge(late), 0x40000000 + 50);
    EXPECT_EQ(stamp.GetAge(late + 1000), 0x20000000 + 950);

    constexpr uint32_t kDay = 86'400'000;
    for (const uint32_t days : {13u, 30u, 49u}) {  // without a question
        stamp.Set(kStart);
        EXPECT_FALSE(stamp.IsYoungerThan(kStart + days * kDay, 60'000)) << days;
        EXPECT_FALSE(stamp.IsYoungerThan(kStart + (days + 6) * kDay, 60'000)) << days;
    }
}

TEST(TickElapsed64, GoesOnAcrossTheWrap) {
    constexpr uint32_t kStep = 0x60000000;
    CTickElapsed64 elapsed;
    for (uint32_t i = 1; i <= 6; ++i) {
        platform::SetTickOffsetForTest(i * kStep);
        EXPECT_NEAR(static_cast<double>(elapsed.GetElapsedMs()), static_cast<double>(uint64_t{i} * kStep), 1000);
    }
    platform::SetTickOffsetForTest(0);
}
