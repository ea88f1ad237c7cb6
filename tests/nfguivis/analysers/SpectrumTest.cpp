#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfguivis/analysers/spectrum/SpectrumLabels.h"
#include "nfguivis/analysers/spectrum/SpectrumV3.h"
#include "support/Signals.h"
#include "support/WaitUntil.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
constexpr Pixel kWhite = 0xFFFFFFFF;

// Of the trace in a monochrome picture without margins.
int HeightAt(const CBitmapDC& bitmap, int column) {
    int row = 0;
    while (row < bitmap.GetHeight() && bitmap.GetPixel(column, row) != kWhite) ++row;
    return bitmap.GetHeight() - row;
}

TEST(Spectrum, AFullScaleSineReadsZeroDecibelsOnItsGridLine) {
    struct Case {
        int rate, bin;
        bool is24Bit;
        double binsOff, expectedDb;
    };
    for (const Case& row : {Case{48000, 100, true, 0, 0}, {48000, 100, false, 0, 0}, {192000, 405, true, 0.5, -1.1}}) {
        const int length = row.rate / 48000 * 1024;
        const double hz = (row.bin + row.binsOff) * row.rate / length;
        SpectrumV3Settings settings{
            .rect = {0, 0, 400, 120}, .margins = {}, .monochrome = true, .sampleRate = row.rate};
        settings.SetSpan(hz + 100, 1000, row.rate / 2.0);
        settings.SetLevels(-48, 120);
        CSpectrumV3 spectrum(true);
        spectrum.Configure(settings);
        const double fullScale = row.is24Bit ? 1 << 23 : 1 << 15;
        spectrum.AddSamples(signals::ToInt(signals::Sine(3 * length, hz, row.rate, fullScale)), row.is24Bit);
        ASSERT_TRUE(WaitUntil([&] { return spectrum.GetCurrentBins()[row.bin] > 0; }));
        EXPECT_NEAR(spectrum.GetCurrentBins()[row.bin], 188000 + 1000 * row.expectedDb, 10);

        CBitmapDC bitmap(settings.rect.GetSize());
        spectrum.Paint(bitmap);
        const int column = spectrum.FrequencyToColumn(hz);
        EXPECT_NEAR(HeightAt(bitmap, column), 108 + row.expectedDb, 0.5);
        EXPECT_NEAR(HeightAt(bitmap, column - 35), HeightAt(bitmap, column + 35), 1);
    }
}

TEST(Spectrum, TracesFallAndHold) {
    CSpectrumTraces traces;
    traces.SetBinCount(2);
    traces.SetHoldDelay(1);
    traces.AddFrame(std::array{9000, 100}, 2000);
    traces.AddFrame(std::array{1000, 5000}, 2000);
    traces.AddFrame(std::array{0, 4000}, 2000);
    EXPECT_THAT(traces.GetCurrent(), ElementsAre(5000, 4000));
    EXPECT_THAT(traces.GetPeak(), ElementsAre(1000, 5000));
    traces.SetPeakHold(false);
    traces.AddFrame(std::array{7, 8}, SpectrumV3Settings::kInstantDecay);
    EXPECT_THAT(traces.GetCurrent(), ElementsAre(7, 8));
    EXPECT_THAT(traces.GetPeak(), ElementsAre(0, 0));
}

TEST(Spectrum, AColumnShowsItsLargestBin) {
    const std::array bins{100, 900, 200, 400};
    EXPECT_EQ(ValueOfColumn(bins, 0, 3), 900);
    EXPECT_EQ(ValueOfColumn(bins, 1.5, 30), 400);
    EXPECT_EQ(ValueOfColumn(bins, 2.125, 2.375), 250);
    EXPECT_EQ(ValueOfColumn(bins, 3.5, 4.5), 0);
}

TEST(Spectrum, ColumnsHaveBodyCapHoldAndTheColoursOfTheirLayer) {
    const auto plain = [](Pixel body) {
        const NfGradientLook even{.stripeFactor = 1};
        return SpectrumColours{{even, {{'h', 0}}}, {even, {{body, 0}}}, 'C'};
    };
    CSpectrumV3_Draw draw;
    draw.Setup({7, 6}, std::array{SpectrumLayer{0, 5, plain('a')}, SpectrumLayer{4, 7, plain('b')}}, false);
    draw.GetGridBitmap().Clear('.');
    draw.KeepLegible({4, 4, 3, 1});
    CBitmapDC bitmap({7, 6});
    draw.DrawColumns(bitmap, {}, std::array{3, 3, 99, 2, 4, 4}, std::array{5, 1, 0, 0, 0, 5});
    std::vector<std::string> rows(6);
    for (int y = 0; y < 6; ++y) rows[y].assign(bitmap.Row(y), bitmap.Row(y) + 7);
    EXPECT_THAT(rows, ElementsAre("..C....",  //
                                  "h.C..h.",  //
                                  "h.C.CC.",  //
                                  "CCC.CC.",  //
                                  "CCaCFF.",  // a quarter of b is added to the label
                                  "aaaCbb."));
}

TEST(Spectrum, TheSpanStaysWithinTheSignalAndTheGridIsRound) {
    SpectrumV3Settings settings{.rect = {0, 0, 616, 316}};
    settings.SetSpan(23000, 10000, 24000);
    EXPECT_EQ(std::pair(settings.freqMin, settings.freqMax), std::pair(14000.0, 24000.0));
    settings.SetSpan(0, 20000, 24000);
    EXPECT_EQ(std::pair(settings.freqMin, settings.freqMax), std::pair(0.0, 20000.0));
    settings.ChooseGridSteps(15);
    EXPECT_EQ(std::pair(settings.freqStep, settings.levelStep), std::pair(1000, 6.0f));
    EXPECT_EQ(CSpectrumLabels::FrequencyText(3500, 5000), "3.5k");
    EXPECT_EQ(CSpectrumLabels::FrequencyText(19000, 100), "19k");
    EXPECT_EQ(CSpectrumLabels::LevelText(4.5, 1.5f), "+4.5");
}

}  // namespace
}  // namespace nfgui
