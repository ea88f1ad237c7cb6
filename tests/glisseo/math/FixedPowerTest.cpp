#include <gtest/gtest.h>

#include "glisseo/math/FixedPower.h"

namespace {

// Exact at powers of two, straight lines between them.
TEST(FixedPower, FollowsItsStraightLines) {
    constexpr int32_t cases[][3] = {{0x20000, 0, 0x20000},     {0x20000, 4096, 0x20000}, {0x40000, 4096, 0x40000},
                                    {0x40000, 2048, 0x30000},  {0x10000, 4096, 0x10000}, {0x1000000, 2048, 0x180000},
                                    {0x100000, -4096, 0x4000}, {0x30000, 4096, 0x30000}, {0, 4096, 0x2000},
                                    {0x1FFFFFF, 0, 0x20000}};
    for (const auto& [x, exponent, result] : cases) EXPECT_EQ(FixedPower(x, exponent), result) << x << '^' << exponent;
    for (int32_t x = 0x8000; x < 0x2000000; x += 9973)
        ASSERT_NEAR(FixedPower(x, 1000) / 131072.0, std::pow(x / 131072.0, 1000 / 4096.0),
                    0.09 * std::pow(x / 131072.0, 1000 / 4096.0));
    EXPECT_NEAR(WidthCurve(50), 200, 1e-3);
}

}  // namespace
