#include <cmath>

#include <gtest/gtest.h>

#include "corvex/composite/MpxPowerLimiter.h"

namespace {

// A steady programme beside a pilot of 9 % and an RDS signal of 4 %, whose power the limiter must leave alone.
TEST(MpxPowerLimiter, HoldsTheMeanPowerOfAMinute) {
    constexpr double kCarriers = (0.09 * 0.09 + 0.04 * 0.04) / 2;
    constexpr double kReference = 0.0320889;  // a sine of 19 kHz of 75
    struct Case {
        double unlimited, limit, expected;  // dBr
    };
    for (const Case& c : {Case{3, 0, 0}, Case{6, 3, 3}, Case{-2, 0, -2}}) {
        CMpxPowerLimiter limiter;
        const double programme = kReference * std::pow(10, c.unlimited / 10) - kCarriers;
        double power = 0;
        for (int second = 0; second < 70; ++second) {
            power = programme * limiter.GetGain() * limiter.GetGain() + kCarriers;
            limiter.AddComposite(power * 192000, 192000);
            limiter.OnSecond({.isOn = true, .limitDbr = c.limit, .pilot = 0.09, .rds = 0.04});
            EXPECT_LE(limiter.GetGain(), 1);
        }
        EXPECT_NEAR(10 * std::log10(power / kReference), c.expected, 0.2) << c.unlimited;
        EXPECT_NEAR(limiter.GetPowerDbr(), c.expected, 0.2) << c.unlimited;
    }
}

}  // namespace
