#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfguivis/analysers/rta/RTA.h"
#include "nfguivis/analysers/rta/RtaMeters.h"
#include "support/Signals.h"

namespace nfgui {
namespace {

constexpr float kFullScale = 1 << 23;

// It fades in, or the lowest bands would ring for seconds.
std::vector<int32_t> Tone(double hz, int rate, double seconds) {
    std::vector<float> tone = signals::Sine(static_cast<int>(seconds * rate), hz, rate, kFullScale);
    for (int i = 0; i < rate / 10; ++i)
        tone[i] *= static_cast<float>(1 - std::cos(std::numbers::pi * i * 10 / rate)) / 2;
    return signals::ToInt(tone);
}

TEST(EqBands, ThirdsHaveTheirStandardNames) {
    const CEqBands thirds(0);
    std::string names;
    for (int i = 0; i < thirds.GetCount(); ++i) names += thirds.GetBand(i).GetLabel(true) + " ";
    EXPECT_EQ(names,
              "20 25 32 40 50 63 80 100 125 160 200 250 315 400 500 630 800 1.0k 1.2k 1.6k 2.0k 2.5k 3.1k 4.0k 5.0k "
              "6.3k 8.0k 10k 12k 16k 20k ");
    EXPECT_EQ(CEqBands(2).GetBand(4 * 17).centre, thirds.GetBand(17).centre);
}

TEST(RealTimeAnalyser, AFullScaleSineReadsMinusThreeDecibelsInItsBandAlone) {
    struct Case {
        int resolution, rate;
        bool isLight;
        int step;  // through the bands; all of them meet those where the filters hand over to the transform
    };
    for (const Case& row : {Case{0, 48000, false, 1},
                            {0, 44100, false, 1},
                            {1, 44100, false, 4},
                            {2, 48000, false, 8},
                            {1, 48000, true, 17}}) {
        const CEqBands bands(row.resolution);
        for (int band = 0; bands.GetBand(band).centre > 0 && bands.GetBand(band).centre < 21000; band += row.step) {
            for (int tried = std::max(band - (row.step > 1), 0); tried <= band; ++tried) {
                const EqBand edges = bands.GetBand(tried);
                SCOPED_TRACE(testing::Message() << row.resolution << " at " << row.rate << ": " << edges.centre);
                CRTA rta(row.resolution, row.rate, row.isLight);
                rta.AddSamples(Tone(edges.centre, row.rate, 0.4 + 8 / (edges.upperEdge - edges.lowerEdge)));
                const std::vector<float> levels = rta.GetLevels();
                for (int i = 0; i < rta.GetBandCount(); ++i) {
                    if (i == tried) {
                        EXPECT_NEAR(levels[i], -3, 0.3);
                    } else if (std::abs(i - tried) > 1) {
                        EXPECT_LT(levels[i], std::abs(i - tried) > 2 * bands.GetBandsPerOctave() ? -65 : -23) << i;
                    }
                }
            }
        }
    }
}

TEST(RealTimeAnalyser, AveragesOverTheFramesThatHavePassed) {
    constexpr int kBand = 20;  // 2 kHz
    CRTA rta(0, 48000);
    rta.SetAverages(5000);
    rta.AddSamples(Tone(2000, 48000, 25));  // more than its history holds
    EXPECT_NEAR(rta.GetLevels()[kBand], -3.1, 0.1);

    rta.AddSamples(std::vector<int32_t>(size_t{102} * 1024));
    rta.SetAverages(200);
    EXPECT_NEAR(rta.GetLevels()[kBand], -3.1 - 12, 0.5);  // half of the square root
    rta.SetAverages(1);
    EXPECT_LT(rta.GetLevels()[kBand], -150);
}

TEST(RtaMeters, BarsFillThePlotAndEndAtTheirLevels) {
    EXPECT_EQ((RtaSettings{.range = 24}.GetScaleTop()), -19.5f);
    EXPECT_EQ((RtaSettings{.range = 66}.GetScaleTop()), 0);
    EXPECT_EQ((RtaSettings{.range = 24, .targetLow = -95, .targetHigh = -94}.GetScaleTop()), -72);

    CRtaMeters meters;
    meters.Layout({.rect = {10, 20, 500, 200}, .monochrome = true, .resolution = 0});
    std::vector<float> levels(31, CRTA::kSilenceDb);
    levels.front() = -11;
    levels.back() = -44;
    CBitmapDC bitmap({600, 300});
    meters.Paint(bitmap, levels);
    const Rect plot = meters.GetPlot();
    const auto levelAt = [&](int x) {
        int y = plot.y;
        while (y < plot.Bottom() && bitmap.GetPixel(x, y) != 0xFFFFFFFF) ++y;
        return -66.0 * (y - plot.y) / plot.height;
    };
    EXPECT_NEAR(levelAt(plot.x), -11, 0.5);
    EXPECT_NEAR(levelAt(plot.Right() - 1), -44, 0.5);
    EXPECT_EQ(levelAt(plot.x + plot.width / 2), -66);
}

}  // namespace
}  // namespace nfgui
