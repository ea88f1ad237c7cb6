#include <gtest/gtest.h>

#include "nfcommonlib/logs/LogRation.h"

TEST(LogRation, TellsOfACardThatIsAbsentForAMonth) {
    constexpr int64_t kSecondUs = 1'000'000, kHourUs = 3600 * kSecondUs;
    CLogRation ration;
    int64_t nowUs = 0;
    int told = 0, events = 0;
    for (; nowUs < 30 * 24 * kHourUs; nowUs += 4 * kSecondUs, ++events) told += ration.Admit(nowUs);
    EXPECT_EQ(told, 10 + 30 * 24 - 1);
    EXPECT_EQ(ration.TakeUntoldCount(), events - told);

    nowUs += 2 * kHourUs;  // it was there meanwhile
    told = 0;
    for (int i = 0; i < 20; ++i) told += ration.Admit(nowUs + i * kSecondUs);
    EXPECT_EQ(told, 10);
}
