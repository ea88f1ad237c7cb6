#include <gmock/gmock.h>

#include "newframeworklib/vis/meters/NfMeterData.h"
#include "nfguilib/bench/GuiBench.h"
#include "nfguivis/meters/FlexMeters.h"
#include "nfguivis/meters/NfFlexmeterInit.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using Runs = std::vector<std::pair<Pixel, int>>;

constexpr Pixel kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF, kBlack = 0;

// Bars fill the meter's length, and have no bevels.
CFlexMetersSettings Bare(Size size, bool horizontal = false) {
    return {.rect = Rect::Of(size), .horizontal = horizontal, .margins = {}, .groupFrameMargins = {}, .flat = true};
}

// The colours along the middle of an object, from its top or left, each with its number of pixels.
Runs ReadRuns(
    CFlexMeters& meters, int index = 0, Pixel (*classify)(Pixel) = [](Pixel pixel) { return pixel; }) {
    CBitmapDC picture(meters.GetSettings().rect.GetSize());
    meters.Draw(picture);
    Runs runs;
    const CFlexMeters_Object& object = *meters.GetObject(index);
    for (int i = 0; i < object.length; ++i) {
        const Point at = object.GetPart(i, i + 1).Centre();
        const Pixel colour = classify(picture.GetPixel(at.x, at.y) & nfdraw::kColourMask);
        if (runs.empty() || runs.back().first != colour) runs.emplace_back(colour, 0);
        ++runs.back().second;
    }
    return runs;
}

// 100 pixels long. Its levels are red, green and blue; the peak line is green.
CFlexMeters_BarObject& AddPlainBar(CFlexMeters& meters, bool horizontal = false) {
    meters.SetSettings(Bare(horizontal ? Size{100, 10} : Size{10, 100}, horizontal));
    CFlexMeters_BarObject& bar = meters.AddBar();
    for (size_t i = 0; const Pixel colour : {kRed, kGreen, kBlue}) {
        bar.normal.gradients[i++].SetColours(CNfGradient{{.stripeFactor = 1}, {{colour, 0}}});
    }
    meters.Layout();
    return bar;
}

TEST(FlexGradient, RunsFromTheFootOfTheBarWithEverySecondPixelDimmed) {
    CFlexMeters_Gradient gradient;
    gradient.stops = {{0x6400C8, 0}, {0x00C864, 1000}};
    gradient.stripeFactor = 0.5;
    gradient.Build(3);
    EXPECT_THAT(gradient.GetPixels(), ElementsAre(0xFF006432, 0xFF326496, 0xFF320064));
    gradient.horizontal = true;
    gradient.brightness = 2;
    gradient.Build();
    EXPECT_THAT(gradient.GetPixels(), ElementsAre(0xFF6400C8, 0xFF64C8FF, 0xFF00C864));
    gradient.quantisationLevels = 2;
    gradient.Build(1);
    EXPECT_THAT(gradient.GetPixels(), ElementsAre(0xFF0000FF));
}

TEST(FlexBar, StacksItsLevelsAndPutsThePeakLineBeyondItsLevel) {
    const struct {
        bool horizontal, inverted;
        std::array<int, 3> levels;
        int peak;
        Runs expected;
    } cases[] = {
        {false, false, {300, 200, 800}, -1, {{kBlack, 20}, {kBlue, 50}, {kRed, 30}}},
        {false, true, {300, 500, -1}, -1, {{kRed, 30}, {kGreen, 20}, {kBlack, 50}}},
        {true, false, {250, 0, 0}, 500, {{kRed, 25}, {kBlack, 26}, {kGreen, 2}, {kBlack, 47}}},
        {true, true, {250, 0, 0}, -1, {{kBlack, 75}, {kRed, 25}}},
        {false, false, {0, 0, 0}, 0, {{kBlack, 100}}},
        {false, false, {5000, 0, 0}, 1000, {{kGreen, 2}, {kRed, 98}}},
        {false, true, {-1, -1, -1}, 1000, {{kBlack, 98}, {kGreen, 2}}},
    };
    for (const auto& each : cases) {
        CFlexMeters meters;
        CFlexMeters_BarObject& bar = AddPlainBar(meters, each.horizontal);
        bar.inverted = each.inverted;
        for (size_t i = 0; i < each.levels.size(); ++i) bar.levels[i].value = each.levels[i];
        bar.peakLine.value = each.peak;
        EXPECT_EQ(ReadRuns(meters), each.expected) << "case " << &each - cases;
    }
}

TEST(FlexBar, FallsAtItsRateAndIsDrawnOnlyWhenItHasMoved) {
    CFlexMeters meters;
    CFlexMeters_BarObject& bar = AddPlainBar(meters);
    bar.levels[0] = {.value = 1000, .fallRate = 16 * 400};
    EXPECT_EQ(ReadRuns(meters), (Runs{{kRed, 100}}));
    bar.levels[0].value = 300;
    EXPECT_EQ(ReadRuns(meters), (Runs{{kBlack, 40}, {kRed, 60}}));
    EXPECT_EQ(meters.DrawObjectsInto(meters.GetBitmap()), bar.GetRect());
    EXPECT_TRUE(meters.DrawObjectsInto(meters.GetBitmap()).IsEmpty());
    EXPECT_EQ(ReadRuns(meters), (Runs{{kBlack, 70}, {kRed, 30}}));
}

TEST(FlexBar, BevelLightensTopAndLeftAndDarkensTheOtherEdges) {
    CBitmapDC picture({5, 5});
    picture.Clear(0xFFFF8000);
    DrawBevel(picture, picture.GetRect(), Bevel::Strong, false);
    EXPECT_EQ(picture.GetPixel(2, 0), 0xFFFFC080);
    EXPECT_EQ(picture.GetPixel(0, 2), 0xFFFFC080);
    EXPECT_EQ(picture.GetPixel(2, 2), 0xFFFF8000);
    EXPECT_EQ(picture.GetPixel(4, 2), 0xFFA15000);
    EXPECT_EQ(picture.GetPixel(2, 4), 0xFFA15000);
}

TEST(FlexScale, PutsItsLabelsWhereTheBarsHaveThoseValues) {
    CFlexMeters_GradationObject scale;
    scale.length = 200;
    scale.top = scale.valueOffset = 12;
    scale.bottom = -36;
    scale.range = 48;
    scale.labelStep = 12;
    scale.subdivisions = 2;
    scale.showsPlusSign = true;
    const auto labels = [&scale] {
        std::string text;
        for (const auto& tick : scale.GetTicks()) {
            if (tick.isLabelled) text += scale.FormatLabel(tick.value) + "@" + std::to_string(tick.pixel) + " ";
        }
        return text;
    };
    EXPECT_EQ(labels(), "+12@0 0@50 -12@100 -24@150 ");
    scale.horizontal = true;
    scale.extraLength = 3;
    EXPECT_EQ(labels(), "+12@200 0@150 -12@100 -24@50 -36@0 ");

    // Whatever the engine sends, drawing ends.
    scale.labelStep = -6;
    EXPECT_EQ(labels(), "");
    scale.labelStep = 0.0001f;
    EXPECT_LE(scale.GetTicks().size(), 201u);
}

TEST(FlexScale, HasItsTickInTheRowWhereABarOfThatValueEnds) {
    CFlexMeters meters;
    meters.SetSettings({.rect = {0, 0, 60, 140}, .margins = Insets::All(10), .groupFrameMargins = {}, .flat = true});
    CFlexMeters_GradationObject& scale = meters.AddScale();
    scale.fixedSize = 20;
    scale.leadIn = 5;
    scale.labelStep = 30;
    scale.labelIndent = 5;
    scale.showsTicks = true;
    scale.majorTickColour = kBlue;
    CFlexMeters_BarObject& bar = meters.AddBar();
    bar.levels[0].value = 500;  // -30 of 0 to -60
    meters.Layout();
    CBitmapDC picture({60, 140});
    meters.Draw(picture);
    const auto colourAt = [&](int x, int y) { return picture.GetPixel(x, y) & nfdraw::kColourMask; };
    EXPECT_EQ(colourAt(scale.GetRect().Right() - 1, 70), kBlue);
    EXPECT_EQ(colourAt(bar.position, 69), kBlack);
    EXPECT_NE(colourAt(bar.position, 70), kBlack);
}

TEST(FlexLayout, KeepsObjectsApartAndGivesUpScalesBeforeSpacing) {
    for (const auto& [width, hasScale, spacing] : {std::tuple{400, true, 2}, {70, false, 2}, {36, false, 0}}) {
        CFlexMeters meters;
        meters.SetSettings({.rect = {0, 0, width, 210}, .spacing = 2});
        meters.AddScale().fixedSize = 30;
        for (int i = 0; i < 6; ++i) meters.AddBar().groupGapShare = i == 1 ? 50 : 0;
        meters.Layout();

        EXPECT_EQ(meters.GetObject(0)->visible, hasScale) << width;
        const auto rectOf = [&meters](int index) { return meters.GetObject(index)->GetRect(); };
        EXPECT_EQ(rectOf(2).x - rectOf(1).Right(), spacing);
        EXPECT_GT(rectOf(3).x - rectOf(2).Right(), spacing + 4);
        EXPECT_EQ(rectOf(6).GetSize(), rectOf(1).GetSize());
        EXPECT_GE(rectOf(6).width, 3);
        EXPECT_LE(rectOf(6).width, 30);  // 15 % of its length
        EXPECT_LE(rectOf(6).Right(), width - 5);
        EXPECT_EQ(meters.HitTest(rectOf(4).Centre()), meters.GetObject(4));
    }
}

CNfMeterSource MakeSource(int type, const std::vector<std::pair<int, int>>& items, int groupId = -1) {
    CNfMeterSource source;
    source.type = type;
    source.groupId = groupId;
    for (const auto& [kind, value] : items) {
        source.items.emplace_back().kind = static_cast<uint16_t>(kind);
        source.items.back().value = static_cast<uint16_t>(value);
    }
    return source;
}

TEST(FlexmeterInit, ShowsEachTypeOfBarAtItsValue) {
    constexpr Pixel kLit = 1;
    const struct {
        int type, value;
        Runs expected;
    } cases[] = {
        {kNfMeterBar, 0, {{kBlack, 100}}},
        {kNfMeterBar, 32000, {{kBlack, 50}, {kLit, 50}}},
        {kNfMeterBar, 65535, {{kLit, 100}}},
        {kNfMeterInvertedBar, 16000, {{kLit, 25}, {kBlack, 75}}},
        {kNfMeterCentreZero, 16000, {{kBlack, 50}, {kLit, 25}, {kBlack, 25}}},
        {kNfMeterCentreZero, 48000, {{kBlack, 25}, {kLit, 25}, {kBlack, 50}}},
        {kNfMeterSymmetric, 48000, {{kBlack, 25}, {kLit, 50}, {kBlack, 25}}},
        {kNfMeterSymmetric, 16000, {{kLit, 25}, {kBlack, 50}, {kLit, 25}}},
    };
    for (const auto& each : cases) {
        const CNfMeterSource source = MakeSource(each.type, {{kNfMeterLevel, each.value}});
        CFlexMeters meters;
        meters.SetSettings(Bare({10, 100}));
        CNfFlexmeterInit builder;
        builder.Build(meters, {.sources = {&source}});
        meters.Layout();
        builder.Update();
        EXPECT_EQ(ReadRuns(meters, 0, [](Pixel pixel) { return pixel ? kLit : kBlack; }), each.expected)
            << "case " << &each - cases;
    }
}

TEST(FlexmeterInit, GreysAKindOnRequestAndTakesAmberForAnUnknownOne) {
    CNfFlexmeterGradients gradients;
    gradients.BuildAll(false, false);
    EXPECT_EQ(gradients.Get(2, 3, false).gradient->GetPixels()[0], 0xFFFF0000);
    EXPECT_EQ(gradients.Get(2, 3, true).gradient->GetPixels()[0], 0xFF782424);
    EXPECT_EQ(gradients.Get(2, 0x7FFF).gradient, gradients.Get(2, NfMeterColour::Amber).gradient);
}

TEST(FlexmeterInit, LabelsGroupsAndFollowsTitlesAndTexts) {
    struct Labels : CNfFlexmeterInitCallback {
        void DrawLabel(const CStringAbbr& title, const Rect& place) override {
            drawn.emplace_back(title.Get(0), place);
        }
        std::vector<std::pair<std::string, Rect>> drawn;
    } labels;
    CNfMeterSource left = MakeSource(kNfMeterBar, {{kNfMeterGroupTitle, 0}}, 1), right = MakeSource(kNfMeterBar, {}, 1);
    const CNfMeterSource scale = MakeSource(kNfMeterScale, {{kNfMeterScaleSpan, 450}});
    CNfMeterSource row = MakeSource(kNfMeterTextRow, {{0x0800, 100}, {0x0801, 300}, {0x4111, 0}, {0x4117, 0}}, 2);
    left.title = "In";
    row.title = "Text";
    dynamic_cast<CNfMeterDataItemExt_DWORD&>(*row.items[2].GetOrCreateExt()).value = kBlue;
    dynamic_cast<CNfMeterDataItemExt_DWORD&>(*row.items[3].GetOrCreateExt()).value = kRed;  // of a cell that it has not

    CFlexMeters meters;
    CFlexMetersSettings settings = Bare({120, 212});
    settings.labelRowHeight = 12;
    meters.SetSettings(settings);
    CNfFlexmeterInit builder;
    builder.Build(meters, {.sources = {&left, &right, &scale, &row}, .labelCallback = &labels});
    meters.Layout();
    EXPECT_EQ(meters.GetScale(2)->labelStep, 0.5f);
    EXPECT_EQ(ReadRuns(meters, 3), (Runs{{kBlack, 50}, {kBlue, 150}}));

    EXPECT_FALSE(builder.Update());
    dynamic_cast<CNfMeterDataItemExt_StringAbbr&>(*left.items[0].GetOrCreateExt()).text = "Backup";
    EXPECT_TRUE(builder.Update());
    EXPECT_FALSE(builder.Update());
    ASSERT_EQ(labels.drawn.size(), 2u);
    EXPECT_EQ(labels.drawn[0].first, "Backup");
    const Rect pair = meters.GetObject(0)->GetRect().Union(meters.GetObject(1)->GetRect());
    EXPECT_TRUE(labels.drawn[0].second == Rect(pair.x, 200, pair.width, 12));
    EXPECT_EQ(labels.drawn[1].first, "Text");
}

}  // namespace
}  // namespace nfgui
