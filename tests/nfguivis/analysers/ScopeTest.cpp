#include <gtest/gtest.h>

#include "nfguivis/analysers/scope/Oscilloscope.h"
#include "nfguivis/analysers/scope/ScopeManagerV2.h"
#include "support/Signals.h"

namespace nfgui {
namespace {

constexpr double kFullSwing = 1 << 23;

TEST(ScopeManager, ASteadyToneStandsStill) {
    struct Case {
        int rateClass, zoom, oversampling;
        double hz;
        size_t points;
    };
    for (const Case& row : {Case{0, 0, 0, 1000, 2048},
                            {0, 0, 2, 440, 8192},
                            {0, 4, 2, 1000, 8192},
                            {2, 0, 2, 1000, 32768},
                            {-1, 4, 2, 1000, 4096}}) {
        SCOPED_TRACE(row.points);
        const double rate = std::ldexp(48000, row.rateClass);
        const auto tone = signals::ToInt(signals::Sine(static_cast<int>(2 * rate), row.hz, rate, kFullSwing / 2));
        CScopeManagerV2 scope;
        scope.SetRateClass(row.rateClass);
        scope.SetZoom(row.zoom);
        scope.SetOversampling(row.oversampling);
        std::vector<int> middles;
        for (size_t done = 0, block = tone.size() / 4; done + block <= tone.size(); done += block, block = 7001) {
            scope.Feed(std::span(tone).subspan(done, block), CScopeManagerV2::kUnityGain);
            const std::span<const int16_t> trace = scope.BuildTrace();
            ASSERT_EQ(trace.size(), row.points);
            EXPECT_NEAR(std::ranges::max(trace), 8191, 2);
            middles.push_back(trace[trace.size() / 2]);
        }
        // The trigger knows every other sample, which at 440 Hz is 7 degrees.
        EXPECT_LT(std::ranges::max(middles) - std::ranges::min(middles), row.hz == 440 ? 200 : 4);
    }
}

TEST(ScopeManager, TheDecimationOfTheEnvelopesMovesNoTrace) {
    const auto tone = signals::ToInt(signals::Sine(48000, 40, 48000, kFullSwing / 2));
    std::vector<int> middles;
    for (const int decimation : {0, 1, 2}) {
        CScopeManagerV2 scope({.decimation = decimation});
        scope.Feed(tone, CScopeManagerV2::kUnityGain);
        const std::span<const int16_t> trace = scope.BuildTrace();
        middles.push_back(trace[trace.size() / 2]);
    }
    EXPECT_LT(std::ranges::max(middles) - std::ranges::min(middles), 500);  // 12 samples of this tone
}

TEST(ScopeManager, OversamplingShowsThePeaksBetweenTheSamples) {
    std::vector<int32_t> quarterRate(20000);
    for (size_t i = 0; i < quarterRate.size(); ++i) quarterRate[i] = (i & 2 ? -1 : 1) * (1 << 22);
    CScopeManagerV2 scope;
    scope.Feed(quarterRate, CScopeManagerV2::kUnityGain);
    EXPECT_EQ(std::ranges::max(scope.BuildTrace()), 8192);
    scope.SetOversampling(2);
    EXPECT_NEAR(std::ranges::max(scope.BuildTrace()), 8192 * std::numbers::sqrt2, 5);

    scope.Feed(std::vector<int32_t>(20000, INT32_MAX), 100 * CScopeManagerV2::kUnityGain);
    EXPECT_EQ(std::ranges::min(scope.BuildTrace()), INT16_MAX);
}

class Phosphor : public testing::Test {
protected:
    Phosphor() { screen.SetRect({0, 0, 400, 200}); }

    std::vector<int> LitRows() {
        screen.Render(bitmap);
        std::vector<int> rows;
        for (int y = 0; y < 200; ++y) {
            if (std::any_of(bitmap.Row(y), bitmap.Row(y) + 400, nfdraw::GreenOf)) rows.push_back(y);
        }
        return rows;
    }
    void DrawSine(double level) {
        const std::vector<float> sine = signals::Sine(2048, 4, 2048, level * CScopeManagerV2::kTraceFullScale);
        screen.DrawTrace(std::vector<int16_t>(sine.begin(), sine.end()));
    }

    COscilloscope screen;
    CBitmapDC bitmap{{400, 200}};
};

TEST_F(Phosphor, FullScaleTouchesTheLinesAndFadesAsWanted) {
    screen.SetPersistence(0);
    for (const int level : {16384, -16384, 30000}) screen.DrawLevelLine(level);
    const std::vector<int> lines = LitRows();
    EXPECT_EQ(lines, (std::vector{16, 183}));
    EXPECT_TRUE(LitRows().empty());

    screen.SetPersistence(COscilloscope::kHold);
    DrawSine(1);
    const std::vector<int> trace = LitRows();
    EXPECT_EQ((std::vector{trace.front(), trace.back()}), lines);
    EXPECT_EQ(LitRows(), trace);
    // Where the beam turns it is slow.
    const auto brightest = [this](int y) { return std::ranges::max(std::span(bitmap.Row(y), 400)); };
    EXPECT_GT(brightest(17), brightest(100));
}

}  // namespace
}  // namespace nfgui
