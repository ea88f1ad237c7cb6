#include <array>

#include <gtest/gtest.h>

#include "nfcommonlib/idle/data/MathHelpers.h"

TEST(IdleMathHelpers, Values) {
    constexpr std::array<double, 3> kCoefficients = {2, 3, 4};
    EXPECT_DOUBLE_EQ(EvaluatePolynomial(kCoefficients.data(), 2, 10), 234);
    EXPECT_DOUBLE_EQ(NthRoot(3, 27), 3);
    EXPECT_NEAR(SolvePowerEquation(64, 1024, 192), 1.0145453349, 1e-10);
    EXPECT_EQ(PositiveModulo(-1, 5), 4);
    EXPECT_EQ(PositiveModulo(-5, 5), 0);
    EXPECT_EQ(PositiveModulo(7, 5), 2);
    EXPECT_EQ(ShiftSigned(1, -1), 0u);
    EXPECT_EQ(ShiftSigned(1, 65), 2u);
}
