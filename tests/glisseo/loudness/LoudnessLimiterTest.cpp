#include <gtest/gtest.h>

#include "glisseo/loudness/LoudnessLimiter.h"
#include "support/Signals.h"

namespace {

using namespace signals;

TEST(LoudnessLimiter, TurnsLoudProgrammeDown) {
    CLoudnessLimiter limiter;
    std::vector<int32_t> silence(480);
    int32_t* const none[] = {silence.data(), silence.data()};
    limiter.Process(none, 480);
    EXPECT_FALSE(limiter.IsInit());
    limiter.Init(48000, true, 2);
    for (const auto& [dbfs, reduction] : {std::pair(-13.0, -10.0), std::pair(-33.0, 0.0)}) {
        std::vector<int32_t> left = ToInt(Sine(5 * 48000, 1000, 48000, 8388607 * std::pow(10, dbfs / 20)));
        std::vector<int32_t> right = left;
        for (int i = 0; i < 5 * 48000; i += 480) {
            int32_t* const channels[] = {left.data() + i, right.data() + i};
            limiter.Process(channels, 480);
        }
        EXPECT_NEAR(limiter.totalReduction, reduction, 0.1);
        for (const auto* channel : {&left, &right})
            EXPECT_NEAR(Db(Rms(std::span<const int32_t>(*channel).last(9600)) * std::sqrt(2) / 8388608),
                        dbfs + reduction, 0.1);
    }
}

}  // namespace
