#include <set>

#include <gtest/gtest.h>

#include "nfguilib/skins/Skins.h"
#include "nfguilib/text/DrawText.h"
#include "nfguilib/text/TextFitter.h"
#include "platform/text/TextCodec.h"
#include "support/TextPictures.h"

namespace nfgui {
namespace {

class DrawText : public testing::Test {
protected:
    DrawText() {
        params_.typeFace = skin_->GetTypeFace(TypeFaceKind::kCaption);
        params_.horizontalMargin = 0;
    }

    // A box into which that text just fits.
    void MakeRoomFor(std::string_view text) {
        const Size size = CDrawText::GetTextSize(params_, text);
        params_.box = {0, 0, size.width + 1, size.height + 4};
    }

    CBitmapDC Drawn(Pixel ground = 0) {
        CBitmapDC target = FilledBitmap({120, 60}, ground);
        CDrawText::DrawText(target, params_);
        return target;
    }

    const std::unique_ptr<CSkinBase> skin_ = CreateBrennSkin();
    CTextDrawParams params_;
};

// Layouts are made for these widths. They also show that the right font is installed, and sized by its cell.
TEST_F(DrawText, MeasuresByTheCellHeight) {
    ASSERT_TRUE(AreFontsInstalled());
    params_.text = "Preset Adjustment Level: 100%";
    CDrawText::MeasureText(params_);
    EXPECT_NEAR(params_.box.width, 154, 2);
    EXPECT_EQ(params_.box.height, 13);

    params_.typeFace = skin_->GetTypeFace(3);
    params_.shadow = false;
    CDrawText::MeasureText(params_, "Preset Adjustment Level: 100%\n\nx");
    EXPECT_NEAR(params_.box.width, 237, 2);
    EXPECT_EQ(params_.box.height, 3 * 21 - 1);
    EXPECT_EQ(params_.lineCount, 3);
}

TEST(TypeFace, FollowsTheDisplayScaleAndTheWidthScale) {
    const auto made = [](int kind) {
        CTypeFace typeFace;
        typeFace.CreateKind(kind);
        return typeFace;
    };
    EXPECT_EQ(made(8).GetHeight(), 12);
    EXPECT_EQ(made(9).GetSpec().faceName, "Small Fonts");
    EXPECT_EQ(made(20).GetYOffset(), -5);
    CDPI::SetDpi(144);
    EXPECT_EQ(made(6).GetHeight(), 23);
    EXPECT_EQ(made(6).GetShadowOffset(), 2);
    EXPECT_EQ(made(14).GetHeight(), 24);
    CDPI::SetDpi(96);

    const int usualWidth = made(3).GetTextWidth("Input Gain");
    SetFontWidthScale(0.75f);
    EXPECT_LT(made(3).GetTextWidth("Input Gain"), usualWidth);
    EXPECT_EQ(made(30).GetSpec().width, 0);
    SetFontWidthScale(1);
}

TEST_F(DrawText, AWiderBoxNeverShowsLess) {
    params_.text.SetN(4, "Right Surround Channel", "Right\nSurround", "Right Sur", "RS");
    params_.horizontalMargin = CTextDrawParams::kAutomaticMargin;
    std::vector<int> shown;
    for (int width = 2; width < 160; ++width) {
        params_.box = {0, 0, width, 40};
        const int length = FitTextToBox(params_).length;
        if (shown.empty() || shown.back() != length) shown.push_back(length);
    }
    EXPECT_EQ(shown, (std::vector{3, 2, 0})) << "the form of two lines is not for one-line mode";
}

TEST_F(DrawText, ShrinksByALimitedNumberOfSteps) {
    params_.skin = skin_.get();
    params_.typeFace = skin_->GetTypeFace(3);
    params_.text.SetN(2, "Silence Threshold", "Silence");
    const auto fit = [&](int width, int height) {
        params_.box = {0, 0, width, height};
        const FittedText fitted = FitTextToBox(params_);
        return std::pair{fitted.typeFace->GetKind(), fitted.length};
    };
    EXPECT_EQ(fit(200, 30), std::pair(3, 0));
    EXPECT_EQ(fit(200, 17), std::pair(5, 0)) << "too low";
    EXPECT_EQ(fit(115, 30), std::pair(3, 1)) << "a shorter length comes before a smaller typeface";
    EXPECT_EQ(fit(5, 30), std::pair(7, 1)) << "four steps";
    params_.stepPerLength = true;
    EXPECT_EQ(fit(115, 30), std::pair(5, 0));
    params_.typeFace = skin_->GetTypeFace(TypeFaceKind::kCaption);
    EXPECT_EQ(fit(5, 5), std::pair(1, 1)) << "the end of a family";
    params_.fallbackTypeFaces = {params_.typeFace, skin_->GetTypeFace(10)};
    EXPECT_EQ(fit(200, 9), std::pair(10, 0));
}

TEST_F(DrawText, NarrowsTheMarginsForAFormOfTwoLines) {
    params_.text.SetN(1, "Secondary Stream\nReceiver");
    params_.lines = TextLines::AsGiven;
    params_.skin = skin_.get();
    params_.typeFace = skin_->GetTypeFace(5);
    params_.horizontalMargin = CTextDrawParams::kAutomaticMargin;
    MakeRoomFor(params_.text.Get(0));
    params_.box.width += 12;
    EXPECT_NE(FitTextToBox(params_).typeFace, params_.typeFace);
    params_.marginRelaxations = 2;
    EXPECT_EQ(FitTextToBox(params_).typeFace, params_.typeFace);
}

TEST_F(DrawText, ShortensAtWordsAndKeepsATrailingNumber) {
    const struct {
        const char *text, *expected;
        bool cutsWords = false;
    } cases[] = {
        {"Secondary Stream Receiver", "Secondary Stream..."},
        {"Secondary Stream Receiver", "Secondary Stream Re...", true},
        {"Loudspeaker Channel 12", "Loudspeaker... 12"},
        {"Left-Right-Balance-Control", "Left-Right..."},
        {"A Loudspeakercompensation", "A Loudspeak..."},
        {"Radio Z\xFCrich S\xFC\xE9, Studio", "Radio Z\xFCrich S\xFC\xE9..."},
        {"ill wind", "il"},
        {"Radio\nSouth Studio", "Radio South..."},
    };
    params_.fit = TextFit::ShortenThenShrink;
    for (const auto& test : cases) {
        params_.text = test.text;
        params_.cutsWords = test.cutsWords;
        MakeRoomFor(test.expected);
        --params_.box.width;
        const FittedText fitted = FitTextToBox(params_);
        EXPECT_EQ(fitted.text, test.expected);
        EXPECT_TRUE(fitted.shortened);
    }
}

TEST_F(DrawText, CutsBetweenLetters) {
    params_.text = platform::TextFromName("Łódź");
    params_.typeFace = skin_->GetTypeFace(TypeFaceKind::kNarrow);
    params_.fit = TextFit::ShortenThenShrink;
    std::set<std::string> shown;
    for (params_.box = {0, 0, 2, 20}; params_.box.width < 60; ++params_.box.width)
        shown.insert(platform::Utf8FromText(FitTextToBox(params_).text));
    EXPECT_EQ(shown, (std::set<std::string>{"", "...", "Ł", "Ł...", "Łó...", "Łódź"}));
}

TEST_F(DrawText, WrapsTheLongestLengthThatHasRoom) {
    params_.text.SetN(2, "one two three four five", "one two three");
    const int width = CDrawText::GetTextSize(params_, "three four").width + 3;
    const struct {
        int lines;
        bool fits;
        const char* wrapped;
    } cases[] = {{3, true, "one two\nthree four\nfive"}, {2, true, "one two\nthree"}, {1, false, "one two..."}};
    for (const auto& test : cases) {
        std::string wrapped;
        EXPECT_EQ(CDrawText::FitText(params_, params_.typeFace, {width, test.lines * 13}, wrapped), test.fits);
        EXPECT_EQ(wrapped, test.wrapped);
    }
    params_.text.SetN(1, "Power: -4.9 dBr");
    std::string power;
    EXPECT_TRUE(CDrawText::FitText(params_, params_.typeFace,
                                   {CDrawText::GetTextSize(params_, "Power: -4.9").width + 3, 26}, power));
    EXPECT_EQ(power, "Power:\n-4.9 dBr");
    EXPECT_EQ(CDrawText::SplitWords("a  b "), (std::vector<std::string_view>{"a", "", "b"}));
}

TEST_F(DrawText, IsAlignedInItsBoxAndClippedToIt) {
    params_.text = "H";
    params_.shadow = false;
    params_.box = {10, 10, 100, 41};
    for (const TextLines lines : {TextLines::One, TextLines::AsGiven}) {
        params_.lines = lines;
        for (const int align : {0, 1, 2}) {
            params_.horizontalAlign = static_cast<HorizontalAlign>(align);
            params_.verticalAlign = static_cast<VerticalAlign>(align);
            const Point centre = InkOf(Drawn()).Centre();
            EXPECT_NEAR(centre.x, 14 + align * 46, 1);
            EXPECT_NEAR(centre.y, 17 + align * 14, 1);
        }
    }
    params_.text = "WWWWWWWW\nWWWWWWWW\nWWWWWWWW";
    params_.box = {20, 20, 30, 20};
    EXPECT_TRUE(params_.box.Contains(InkOf(Drawn())));
    params_.clip = false;
    EXPECT_FALSE(params_.box.Contains(InkOf(Drawn())));
}

TEST_F(DrawText, EachWayOfDrawingLeavesItsOwnPixels) {
    constexpr Pixel kGround = 0x00112233;
    params_.text = "I";
    params_.typeFace = skin_->GetTypeFace(TypeFaceKind::kUnsmoothed);
    params_.textColour = 0x0000FF;
    params_.shadowColour = 0xFF0000;
    params_.box = {-2, -1, 20, 20};
    const auto colours = [&] {
        const CBitmapDC drawn = Drawn(kGround);
        return std::set(drawn.GetBits().begin(), drawn.GetBits().end());
    };
    EXPECT_EQ(colours(), (std::set<Pixel>{kGround, 0xFF0000, 0x0000FF}));
    params_.ink = TextInk::Outlined;
    params_.outlineWidth = 2;
    params_.backgroundColour = 0xFF008000;
    EXPECT_EQ(colours(), (std::set<Pixel>{kGround, 0x0000FF, 0xFF008000}));
    params_.ink = TextInk::WithAlpha;
    EXPECT_EQ(colours(), (std::set<Pixel>{kGround, 0xFFFF0000, 0xFF0000FF}));
    params_.ink = TextInk::Inverting;
    EXPECT_EQ(colours(), (std::set<Pixel>{kGround, kGround ^ 0xFFFFFF}));

    CTextBuffer label;
    label.Render(params_);
    const auto pixels = label.GetBitmap().GetBits();
    EXPECT_EQ(std::set(pixels.begin(), pixels.end()), (std::set<Pixel>{0, 0xFFFFFFFF, 0xFF000000}));
}

}  // namespace
}  // namespace nfgui
