#include <gtest/gtest.h>

#include "stereogen/settings/ChainSettings.h"

TEST(ChainSettings, ResetRestoresDefaultsButTheMode) {
    ChainSettings settings;
    settings.mode.mpxOn = settings.mode.pilotOn = true;
    settings.mode.pilotLevel = 8;
    settings.clip.mid_level = 0.5f;
    settings.clip.tail_iterations = 3;
    settings.clip.high_frequency_edge.grid[60] = 4;
    settings.multipath.mode = 2;
    settings.multipath.max_offset = 0;
    const int version = settings.clip.high_frequency_edge.grid_version;

    settings.reset(false);
    EXPECT_FALSE(settings.mode.mpxOn);
    EXPECT_TRUE(settings.mode.pilotOn);
    EXPECT_EQ(settings.mode.pilotLevel, 8);
    EXPECT_EQ(settings.clip.mid_level, 1);
    EXPECT_EQ(settings.clip.tail_iterations, 3);
    EXPECT_EQ(settings.clip.high_frequency_edge.grid[60], 0);
    EXPECT_EQ(settings.clip.high_frequency_edge.grid_length, 64);
    EXPECT_NE(settings.clip.high_frequency_edge.grid_version, version);
    EXPECT_FLOAT_EQ(settings.multipath.coherence_floor, 1.0f / 3);
    EXPECT_EQ(settings.multipath.max_offset, 60);

    settings.reset(true);
    EXPECT_FALSE(settings.mode.pilotOn);
    EXPECT_EQ(settings.mode.pilotLevel, 9);
}
