#include <gmock/gmock.h>

#include "glisseo/dynamics/CommonCoreFunctions.h"

TEST(CommonCoreFunctions, ConvertsSettingsLevelsAndGains) {
    CCommonCoreFunctions core;
    EXPECT_EQ(core.AttackToCoef(50), 607);
    EXPECT_EQ(core.ReleaseToCoef(50), 1620);
    EXPECT_EQ(core.AttackToCoef(255), INT32_MAX);  // doesn't wrap
    EXPECT_EQ(core.ReleaseToCoefFine(-8), 15);
    core.rateFactor = 0.5f;
    EXPECT_EQ(core.AttackToCoef(50), 303);

    EXPECT_EQ(core.PercentToRatio(0), 1);
    EXPECT_EQ(core.PercentToRatio(50), 2);
    EXPECT_EQ(core.PercentToRatio(100), -1);
    EXPECT_EQ(core.PercentToRatio(200), -1);
    EXPECT_EQ(RatioExponent(2), 2048);
    EXPECT_EQ(RatioExponent(-1), 4096);

    EXPECT_EQ(core.GainToAttenWord(0), 65535);
    EXPECT_EQ(core.GainToAttenWord(0x10000), 31981);
    EXPECT_EQ(core.GainToAttenWord(0x40000), 0);
    EXPECT_EQ(core.LevelToLogWord80(3276, 32760), 64000 - 20 * 1024);
    EXPECT_EQ(core.LevelToLogWord64(131040, 32760), 64000);
    EXPECT_EQ(core.LevelToCentiDb(3276, 32760), -2000);
    EXPECT_EQ(core.LevelToCentiDb(0, 32768), -12000);
    EXPECT_EQ(core.LevelToCentiDb(INT32_MAX, 1e-9f), 32767);
}
