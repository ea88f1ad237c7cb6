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

// One crossed wire here changes the sound and breaks nothing else. All that isn't named is at its default, which is
// off.
TEST(StGenPlan, SwitchesOnWhatTheProductNeeds) {
    StGenSettings settings;
    settings.set_up({});
    settings.chain.mode.demodClipOn = settings.chain.mode.inputFlag2 = true;
    settings.chain.mode.rdsLevel = 4;
    settings.chain.multipath.align_on = false;
    const StGenFlags flags = StGen_DeriveFlags(settings, 48000, true);
    BlockSettings block;
    StGen_TransferSettings(settings, flags, StGen_PlanRates(settings, flags, 48000), block);

    ChainSwitches& chain = block.switches;
    EXPECT_FLOAT_EQ(chain.bs412_composite_share, 1 / 0.87f);
    EXPECT_FLOAT_EQ(chain.composite_mix, 0.13f);
    EXPECT_FLOAT_EQ(chain.clip_reference, 0.0984886f);
    EXPECT_EQ(chain, (ChainSwitches{.lowpass_alt1_on = true,
                                    .lowpass_copy_on = true,
                                    .bs412_variant = true,
                                    .bs412_composite_share = chain.bs412_composite_share,
                                    .eq_bypass_mode = true,
                                    .side_eq_on = true,
                                    .multipath_on = true,
                                    .clip_composite_on = true,
                                    .clip_composite_mode = true,
                                    .clip_trim_a = true,
                                    .clip_trim_b = true,
                                    .clip_reference = chain.clip_reference,
                                    .composite_on = true,
                                    .composite_shaping = true,
                                    .composite_mix = chain.composite_mix}));
    EXPECT_EQ(block.encoder, (EncoderSettings{.pilot_level = 9,
                                              .rds_level = 4,
                                              .mask_on = true,
                                              .pilot_enabled = true,
                                              .rds_enabled = true,
                                              .shaping_on = true,
                                              .rotate_allowed = true,
                                              .composite_on = true}));
    EXPECT_TRUE(block.encoder_on && block.output_on);
    EXPECT_FALSE(block.correct_output || block.output_emphasis);
    EXPECT_EQ(block.synthesis_level, 1);

    // The operator's settings that are switches elsewhere.
    settings.chain.mode.hpfOn = settings.chain.multipath.align_on = settings.chain.mode.mono = true;
    settings.chain.mode.testMode = false;
    StGen_TransferSettings(settings, flags, StGen_PlanRates(settings, flags, 48000), block);
    EXPECT_TRUE(block.settings.lowpass.hp_on);
    EXPECT_TRUE(chain.multipath_pre_on);
    EXPECT_FALSE(block.encoder.shaping_allowed || block.encoder.mask_on || chain.clip_trim_a);
    EXPECT_EQ(block.encoder.pilot_level, 0);
    EXPECT_FLOAT_EQ(chain.clip_reference, 0.04f);
}

}  // namespace
