#include <gtest/gtest.h>

#include "stereogen/feed/StGenPlan.h"
#include "stereogen/idle/settings/multiband/MultibandSettings.h"

namespace {

using Sets = MultibandSettings;

// Sets and controllers all write to the cores, so the order in which they do shows there.
TEST(MultibandSettings, TunesEachSetByItsSelectors) {
    struct Case {
        Sets::Set set;
        int bands;
        float first_crossover, upper_edge, range, ratio, weight;
        float length, c3;  // of the second core
        int core_mode;
    };
    const Case cases[] = {
        {Sets::kBass, 5, 68, 22000, 12, 0.7f, 0, 32768, 4, 5},
        {Sets::kThreeBandBass, 3, 59, 1750, 12, 0.7f, 0, 32768, 4, 5},
        {Sets::kSingleBand, 1, 30, 0, 6, 0.75f, 0, 21344.451f, 1680, 9},
        {Sets::kFiveBands, 5, 60, 22000, 12, 0.75f, 0.54f, 8192, 4, 0},
        {Sets::kSevenBands, 7, 40, 22000, 12, 0.75f, 0.54f, 8192, 1.2f, 0},
        {Sets::kNineBands, 9, 26, 14765, 12, 0.75f, 0.44f, 16384, 4, 0},
        {Sets::kWide, 4, 52, 19000, 12, 0.75f, 0.54f, 8192, 4, 9},
    };
    const auto defaults = Sets::defaults();
    for (const Case& c : cases) {
        const BandSplitSet& set = defaults->sets[c.set];
        const BandCore& core = set.bands[1].core;
        EXPECT_EQ(
            std::tie(set.band_count, set.crossovers_hz[0], set.upper_edge_hz, set.range_b[8], set.ratios[8],
                     set.band_weight, core.length, core.c3, core.core_mode),
            std::tie(c.bands, c.first_crossover, c.upper_edge, c.range, c.ratio, c.weight, c.length, c.c3, c.core_mode))
            << c.set;
    }

    BandSplitSet wide = defaults->sets[Sets::kWide];
    wide.ApplyDefaults();
    EXPECT_EQ(wide.band_count, 5);
    EXPECT_EQ(wide.bands[3].limit->l20, 1);
    EXPECT_EQ(wide.bands[1].limit->l16, 8);

    const auto mixed = BandSplitSet::Create({.limit_controls = false, .seven_band = true, .bass_family = true});
    EXPECT_EQ(mixed.crossovers_hz[1], 130);
    EXPECT_EQ(mixed.scale_values[0], 16384);
    EXPECT_FALSE(mixed.bands[0].gain || mixed.bands[0].limit);
}

TEST(MultibandSettings, AnEditReachesTheChainButNoEarlierCopy) {
    StGenSettings settings;
    const auto keeps_copy = [](const StGenSettings& s) {
        BlockSettings block;
        FrameworkGeometry geometry;
        StGen_TransferSettings(s, block);
        StGen_PlanIdle(s, {.input_rate = 48000, .output_wanted = true}, geometry, block);
        return block.switches.clean_up;
    };
    settings.chain.edit_multiband().sets[Sets::kWide].on = true;
    const StGenSettings earlier = settings;
    settings.chain.edit_multiband().sets[Sets::kSevenBands].on = true;
    EXPECT_TRUE(keeps_copy(settings));
    EXPECT_FALSE(keeps_copy(earlier));
    settings.chain.reset(false);
    EXPECT_FALSE(keeps_copy(settings));
}

}  // namespace
