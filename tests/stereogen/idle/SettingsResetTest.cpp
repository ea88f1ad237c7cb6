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

    settings.reset(true);
    EXPECT_TRUE(settings.output_kind.pilot);
    EXPECT_EQ(settings.mode.pilot_level, 9);
}
