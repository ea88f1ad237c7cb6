#include <gtest/gtest.h>

#include "stereogen/feed/StGenPlan.h"

namespace {

TEST(StGenPlan, FindsFramesOfOneDurationForEveryRate) {
    struct Case {
        float input;
        int input_factor, output_factor;
        int decimated_length;
        float chain_rate, output_rate;
    };
    const Case cases[] = {
        {24000, 1, 1, 4096, 24000, 24000},  // too slow for a composite
        {32000, 1, 4, 4096, 32000, 128000}, {44100, 1, 4, 4704, 38400, 176400}, {48000, 1, 4, 5120, 38400, 192000},
        {88200, 2, 4, 4704, 38400, 176400}, {96000, 2, 4, 5120, 38400, 192000}, {192000, 4, 4, 5120, 38400, 192000},
    };
    StGenSettings settings;
    settings.set_up({});
    for (const Case& c : cases) {
        const StGenFlags flags = StGen_DeriveFlags(settings, c.input, true);
        const FrameworkGeometry geometry = StGen_PlanRates(settings, flags, c.input);
        EXPECT_EQ(geometry.input_factor, c.input_factor) << c.input;
        EXPECT_EQ(geometry.output_factor, c.output_factor) << c.input;
        EXPECT_EQ(geometry.decimated.length, c.decimated_length) << c.input;
        EXPECT_EQ(geometry.chain.rate, c.chain_rate) << c.input;
        EXPECT_EQ(flags.outputRate, c.output_rate) << c.input;
    }
}

}  // namespace
