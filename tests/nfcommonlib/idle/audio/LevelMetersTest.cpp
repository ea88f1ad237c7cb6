#include <gmock/gmock.h>

#include "nfcommonlib/idle/audio/LevelMeters.h"

using testing::ElementsAre;

TEST(LevelMeters, DelaysBlockPeaks) {
    CGetPeak_Delayed meter;
    meter.SetDelay(3);
    std::vector<int32_t> outputs;
    for (int32_t sample : {1000, INT32_MIN, 5, 0, 0}) outputs.push_back(meter.ProcessInt32(&sample, 1, 1));
    EXPECT_THAT(outputs, ElementsAre(0, 0, 1000, INT32_MAX, 5));
    EXPECT_EQ(meter.TakeLastOutput(), 5);
    EXPECT_EQ(meter.TakeLastOutput(), 0);

    CGetPeak_Delayed held;
    held.SetFixedRing(true);
    held.SetDelay(5);  // no ring to read from
    const int16_t pairs[] = {-1000, 9999, 7, 9999, 9999, 9999, 9999, 9999};
    EXPECT_EQ(held.ProcessInt16(pairs, sizeof(pairs)), 1000);
    EXPECT_EQ(held.ReadHeldMax(), 1000);
    EXPECT_EQ(held.ReadHeldMax(), 940);
    EXPECT_EQ(held.ReadHeldMax(), 883);
}

TEST(LevelMeters, FindsExtremesAndHoldsPeaks) {
    const int32_t samples[] = {-5, 100, 3, 100};
    int32_t max = 0, min = 0, peak = 4;
    EXPECT_EQ(GetMinMaxInt(&max, &min, samples, 2, 4), 5);
    EXPECT_EQ(max, 3);
    EXPECT_EQ(min, -5);
    EXPECT_EQ(GetPeakAbsInt(&peak, samples, 1), 5);
    EXPECT_EQ(GetMinMaxInt1(nullptr, nullptr, samples, 4), 100);

    PeakHold hold{.holdCount = 2};
    std::vector<int32_t> values;
    for (const int32_t value : {7, 0, 0, 0}) values.push_back(PeakHoldUpdate(hold, value));
    EXPECT_THAT(values, ElementsAre(7, 7, 7, 0));
}
