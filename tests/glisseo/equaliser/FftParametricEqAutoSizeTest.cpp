#include <gtest/gtest.h>

#include "glisseo/equaliser/FftParametricEqAutoSize.h"

TEST(FftEqAutoSize, TakesTheSizeOfTheLowestActiveBandAndTellsOfChanges) {
    struct : CFftParametricEq_AutoSize_Callback {
        void OnEqualiserChanged(CFftParametricEq_AutoSize&) override { ++count; }
        int count = 0;
    } changes;
    constexpr CFftParametricEq_AutoSize::Size kSizes[] = {{INT32_MAX, 8}, {3000, 9}, {187, 13}, {93, 14}};
    CFftParametricEq_AutoSize equaliser;
    equaliser.Init({.sampleRate = 192000, .channels = 1}, kSizes, nullptr, &changes);

    const struct {
        FftEqBand band;
        int order, changes;
    } kSteps[] = {
        {{.gainDb = 0.0005f, .frequency = 40}, 8, 1}, {{.gainDb = 6, .frequency = 40, .enabled = false}, 8, 1},
        {{.gainDb = 6, .frequency = 3000}, 8, 1},     {{.gainDb = -6, .frequency = 2999}, 9, 2},
        {{.gainDb = 6, .frequency = 100}, 13, 3},     {{.gainDb = 6, .frequency = 3000}, 8, 4}};
    for (const auto& step : kSteps) {
        equaliser.bands[5] = step.band;
        equaliser.Update();
        CFftParametricEq& current = *equaliser.GetCurrent();
        EXPECT_EQ(current.GetBlockLength(), 1 << step.order) << step.band.frequency;
        EXPECT_EQ(changes.count, step.changes);

        // One that comes back does not play what it held when it left.
        std::vector<int32_t> samples(512, step.changes == 1 ? 10000 : 0);
        void* const channel = samples.data();
        current.ProcessInPlace(&channel, 512);
        if (step.changes == 4) {
            EXPECT_EQ(samples, std::vector<int32_t>(512, 0));
        }
    }
}
