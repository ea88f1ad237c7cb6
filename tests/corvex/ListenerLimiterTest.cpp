#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/ListenerLimiter.h"

namespace {

// A clamp would leave a third harmonic of 28 % of this tone.
TEST(ListenerLimiter, TurnsALoudToneDownInPlaceOfClippingIt) {
    constexpr int kFrames = 480;
    constexpr double kStep = 2 * std::numbers::pi / kFrames;  // 100 Hz
    std::vector<int32_t> loud(kFrames), quiet(kFrames);
    for (int i = 0; i < kFrames; ++i) {
        loud[i] = static_cast<int32_t>(2.8 * 0x1p23 * std::sin(kStep * i));
        quiet[i] = loud[i] / 4;
    }
    CListenerLimiter limiter;
    const int32_t* const programme[] = {loud.data(), quiet.data()};
    int32_t* const* limited = nullptr;
    for (int block = 0; block < 50; ++block) limited = limiter.Process(programme, kFrames);

    const auto harmonic = [&](int channel, int number) {
        std::complex<double> sum = 0;
        for (int i = 0; i < kFrames; ++i) sum += std::polar(1.0, kStep * number * i) * (limited[channel][i] / 0x1p23);
        return std::abs(sum) * 2 / kFrames;
    };
    EXPECT_NEAR(harmonic(0, 1), 1, 0.05);
    EXPECT_LT(harmonic(0, 3), 0.03);
    EXPECT_NEAR(harmonic(1, 1), 0.7, 0.001);
}

}  // namespace
