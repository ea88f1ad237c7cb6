#include <gtest/gtest.h>

#include "glisseo/loudness/EbuGating.h"

namespace {

TEST(EbuGating, LeavesOutWhatIsQuiet) {
    CEbuGating gating;
    gating.Init(5);
    for (int i = 0; i < 4; ++i) gating.AddMomentary(-2000);
    gating.AddMomentary(-7001);
    EXPECT_EQ(gating.GetIntegrated(), -144);  // four values are too few
    gating.AddMomentary(-2000);
    EXPECT_NEAR(gating.GetIntegrated(), -20, 0.001);
    for (int i = 0; i < 5; ++i) gating.AddMomentary(-4000);
    EXPECT_NEAR(gating.GetIntegrated(), -20, 0.001);
    gating.Reset();
    for (int i = 0; i < 5; ++i) gating.AddMomentary(-7000);
    EXPECT_NEAR(gating.GetIntegrated(), -70, 0.01);
}

TEST(EbuGating, RangeNeedsTwentyOneValues) {
    CEbuGating gating;
    gating.Init(5);
    gating.AddMomentary(-2300);
    for (int i = 0; i < 20; ++i) gating.AddShortTerm(-2300);
    EXPECT_FALSE(gating.GetRange().valid);
    EXPECT_FLOAT_EQ(gating.GetRange().median, -23);
    gating.AddShortTerm(-2300);
    EXPECT_TRUE(gating.GetRange().valid);
    EXPECT_FLOAT_EQ(gating.GetRange().range, 0);
    for (int i = 0; i < 20; ++i) gating.AddShortTerm(300);    // counts as 0 dB
    for (int i = 0; i < 20; ++i) gating.AddShortTerm(-4400);  // below the gate
    EXPECT_FLOAT_EQ(gating.GetRange().range, 23);
    EXPECT_FLOAT_EQ(gating.GetRange().high, 0);
}

// Ten values a second for half a year.
TEST(EbuGating, DoesNotDrift) {
    CEbuIntegrator integrator(-8000);
    const float energy = 2.6e5f * 2.6f;
    integrator.Add(energy);
    const double first = integrator.GetLoudness();
    for (int i = 0; i < 150000000; ++i) integrator.Add(energy);
    EXPECT_NEAR(integrator.GetLoudness(), first, 0.001);
}

}  // namespace
