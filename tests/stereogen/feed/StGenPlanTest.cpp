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
    for (const Case& c : cases) {
        const FrameworkGeometry geometry = StGen_PlanRates(c.input, StGen_CompositeFactor(c.input));
        EXPECT_EQ(geometry.input_factor, c.input_factor) << c.input;
        EXPECT_EQ(geometry.output_factor, c.output_factor) << c.input;
        EXPECT_EQ(geometry.decimated.length, c.decimated_length) << c.input;
        EXPECT_EQ(geometry.chain.rate, c.chain_rate) << c.input;
        EXPECT_EQ(geometry.output().rate, c.output_rate) << c.input;
    }
}

TEST(StGenPlan, SendsNoPilotWhileTheProgrammeIsMono) {
    StGenSettings settings;
    settings.chain.mode = {.pilot_level = 8, .rds_on = true, .rds_level = 4};
    BlockSettings block;
    StGen_TransferSettings(settings, block);
    EXPECT_EQ(block.encoder, (EncoderSettings{.pilot_level = 8, .rds_enabled = true, .rds_level = 4, .mask_on = true}));

    settings.chain.mode.mono = true;
    settings.chain.mode.full_clipper = settings.chain.mode.rds_on = false;
    StGen_TransferSettings(settings, block);
    EXPECT_EQ(block.encoder, (EncoderSettings{.rds_level = 4, .mono = true}));
}

// The engine's settings, or all of its blocks would take the longer road.
TEST(StGenPlan, NeedsNothingIdleForTheProduct) {
    StGenSettings settings;
    settings.set_up({});
    settings.chain.mode = {.mono = true, .pilot_level = 0, .high_pass_filter = true, .full_clipper = false};
    settings.chain.pre_emphasis.mode = EmphasisSettings::k75us;
    settings.chain.phase_correction.on = true;
    for (const float rate : {32000.0f, 44100.0f, 48000.0f, 96000.0f, 192000.0f}) {
        const FrameworkGeometry geometry = StGen_PlanRates(rate, StGen_CompositeFactor(rate));
        EXPECT_FALSE(StGen_AsksForIdle(settings, {.input_rate = rate, .output_wanted = true}, geometry)) << rate;
    }
}

}  // namespace
