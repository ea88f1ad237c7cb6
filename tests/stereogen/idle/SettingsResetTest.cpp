#include <gtest/gtest.h>

#include "stereogen/settings/ChainSettings.h"

TEST(ChainSettings, ResetRestoresDefaultsButTheMode) {
    ChainSettings settings;
    settings.output_kind.pilot = false;
    settings.mode.pilot_level = 8;
    settings.clip.mid_level = 0.5f;
    settings.clip.tail_iterations = 3;
    settings.clip.high_frequency_edge.grid[60] = 4;
    settings.multipath.mode = 2;
    settings.phase_correction.largest_delay = 0;
    settings.pre_emphasis.mode = EmphasisSettings::k75us;
    settings.mpx_power.on = true;
    settings.mpx_power.level = 50;
    settings.composite_drive = 0.5f;
    settings.clipper_drive = 2;
    settings.lower_chain_rate = false;
    const int version = settings.clip.high_frequency_edge.grid_version;

    settings.reset(false);
    EXPECT_FALSE(settings.output_kind.composite || settings.output_kind.pilot);
    EXPECT_EQ(settings.mode.pilot_level, 8);
    EXPECT_EQ(settings.clip.mid_level, 1);
    EXPECT_EQ(settings.clip.tail_iterations, 3);
    EXPECT_EQ(settings.clip.high_frequency_edge.grid[60], 0);
    EXPECT_EQ(settings.clip.high_frequency_edge.grid_length, 64);
    EXPECT_NE(settings.clip.high_frequency_edge.grid_version, version);
    EXPECT_FLOAT_EQ(settings.multipath.coherence_floor, 1.0f / 3);
    EXPECT_EQ(settings.phase_correction.largest_delay, 60);
    EXPECT_EQ(settings.pre_emphasis.mode, EmphasisSettings::k75us);
    EXPECT_TRUE(settings.mpx_power.on);
    EXPECT_EQ(settings.mpx_power.level, 75);
    EXPECT_EQ(settings.composite_drive, 0.5f);
    EXPECT_EQ(settings.clipper_drive, 1);

    settings.reset(true);
    EXPECT_TRUE(settings.output_kind.pilot);
    EXPECT_EQ(settings.mode.pilot_level, 9);
    EXPECT_EQ(settings.pre_emphasis.mode, EmphasisSettings::kNone);
    EXPECT_FALSE(settings.mpx_power.on || settings.lower_chain_rate);
    EXPECT_EQ(settings.composite_drive, 1);
}
