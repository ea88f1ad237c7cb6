#include <random>

#include <gtest/gtest.h>

#include "nfdraw/BitmapDC.h"
#include "nfdraw/DPI.h"
#include "nfdraw/GuiUtil.h"
#include "nfdraw/StretchIcon.h"
#include "support/TextPictures.h"

namespace nfdraw {
namespace {

TEST(BitmapDC, CopiesAreClippedToBothBitmaps) {
    const CBitmapDC source = BitmapOf({"abc", "def"});
    const struct {
        Rect from;
        Point to;
        TextPicture expected;
    } cases[] = {
        {{}, {0, 0}, {"abc.", "def."}},           {{}, {2, 1}, {"....", "..ab"}},
        {{1, 1, 9, 9}, {0, 0}, {"ef..", "...."}}, {{1, 0, 1, 0}, {3, 0}, {"...b", "...e"}},
        {{}, {-1, 0}, {"....", "...."}},          {{5, 0, 2, 2}, {0, 0}, {"....", "...."}},
    };
    for (const auto& test : cases) {
        CBitmapDC target({4, 2});
        target.CopyRect(source, test.from, test.to);
        EXPECT_EQ(TextOf(target), test.expected);
    }
    EXPECT_EQ(TextOf(source.Cropped({-1, 1, 3, 2})), (TextPicture{".de", "..."}));
}

TEST(BitmapDC, ScrollsWithinItself) {
    CBitmapDC bitmap = BitmapOf({"abc", "def", "ghi"});
    bitmap.CopyRect(bitmap, {}, {1, 1});
    EXPECT_EQ(TextOf(bitmap), (TextPicture{"abc", "dab", "gde"}));
    bitmap.Create(3, 3);
    EXPECT_TRUE(InkOf(bitmap).IsEmpty());
}

TEST(BitmapDC, DrawsShapesAndClipsThem) {
    CBitmapDC bitmap({7, 5});
    bitmap.DrawPatternFrame({1, -3, 20, 8}, '#', 3, 2);
    EXPECT_EQ(TextOf(bitmap), (TextPicture{".##..##", ".#....#", ".......", ".......", ".##..##"}));
    bitmap.Clear(0);
    bitmap.FillEllipse({3, 2}, 3, 2, '#');
    EXPECT_EQ(TextOf(bitmap), (TextPicture{"...#...", ".#####.", "#######", ".#####.", "...#..."}));
    bitmap.Clear(0);
    bitmap.FillCircle({4, 1}, 3, '#');
    EXPECT_EQ(TextOf(bitmap), (TextPicture{".######", ".######", ".######", "..####.", "...##.."}));
}

TEST(GuiUtil, CompositionFollowsTheFormulas) {
    std::mt19937 random(1);
    CBitmapDC top({64, 64}), bottom({64, 64});
    for (CBitmapDC* bitmap : {&top, &bottom}) std::ranges::generate(bitmap->GetBits(), std::ref(random));
    CBitmapDC premultiplied = bottom, straight = bottom;
    CGuiUtil::Blit(premultiplied, {}, top);
    CGuiUtil::BlendBlit(straight, {}, top, {}, CGuiUtil::BlendOperation::StraightOver);
    for (size_t i = 0; i < top.GetBits().size(); ++i) {
        const Pixel over = top.GetBits()[i], under = bottom.GetBits()[i];
        const double cover = AlphaOf(over) / 255.0, underCover = AlphaOf(under) / 255.0;
        for (const auto channel : {AlphaOf, RedOf, GreenOf, BlueOf})
            ASSERT_NEAR(channel(premultiplied.GetBits()[i]),
                        std::min(channel(over) + (1 - cover) * channel(under), 255.0), 0.5);
        for (const auto channel : {RedOf, GreenOf, BlueOf})
            ASSERT_NEAR(channel(straight.GetBits()[i]),
                        cover * channel(over) + (1 - cover) * underCover * channel(under), 2.5);
    }
}

TEST(GuiUtil, RectanglesKeepTheEdgesThatAreNotDragged) {
    const struct {
        SizingBorder border;
        Rect expected;
    } cases[] = {{SizingBorder::None, {10, 10, 200, 50}},
                 {SizingBorder::TopLeft, {110, -20, 200, 50}},
                 {SizingBorder::Bottom, {10, 10, 300, 50}}};
    for (const auto& test : cases) {
        Rect rect{10, 10, 300, 20};
        CGuiUtil::LimitSizingRect(rect, test.border, {50, 50}, {200, 200});
        EXPECT_EQ(rect, test.expected);
    }
    Rect rect{90, -5, 30, 500};
    CGuiUtil::FitRect(rect, {0, 0, 100, 100});
    EXPECT_EQ(rect, (Rect{70, 0, 30, 100}));
}

TEST(Resample, KeepsFlatColourAndAveragesDetail) {
    const CBitmapDC flat = FilledBitmap({13, 7}, 0x80402010);
    for (const auto filter : {ResampleFilter::Lanczos, ResampleFilter::Average})
        for (const Size size : {Size{1, 1}, {5, 6}, {12, 30}, {40, 3}})
            EXPECT_TRUE(SamePixels(Resampled(flat, flat.GetRect(), size, filter), FilledBitmap(size, 0x80402010)));

    CBitmapDC half({2, 1});
    EXPECT_TRUE(half.StretchFrom(BitmapOf({"acmo", "egqs"}), {}, {}));
    EXPECT_EQ(TextOf(half), TextPicture{"dp"});
    EXPECT_TRUE(Resampled(flat, {1, 0, 13, 7}, {4, 4}, ResampleFilter::Average).IsEmpty());
}

TEST(StretchIcon, FitsAndCentresWithoutEnlarging) {
    const CBitmapDC picture = FilledBitmap({64, 32}, 0xFFFFFFFF);
    const struct {
        Rect box;
        StretchIconOptions options;
        Rect ink;
    } cases[] = {
        {{10, 20, 16, 16}, {}, {10, 24, 16, 8}},
        {{0, 0, 100, 100}, {}, {18, 34, 64, 32}},
        {{0, 0, 0, 10}, {}, {0, 0, 20, 10}},
        {{0, 0, 16, 16}, {.scale = 0.5f}, {4, 6, 8, 4}},
        {{4, 4, 16, 16}, {.scale = 1.5f}, {4, 6, 16, 12}},
        {{0, 0, 90, 90}, {.keepAspect = false}, {0, 0, 90, 90}},
        {{0, 0, 2, 1}, {}, {}},
    };
    for (const auto& test : cases) {
        CBitmapDC target({100, 100});
        CStretchIcon icon;
        icon.Build(test.box, picture, test.options);
        icon.Draw(target);
        EXPECT_EQ(InkOf(target), test.ink) << test.box.width;
    }
}

TEST(StretchIcon, HiddenColourDoesNotBleed) {
    CBitmapDC picture = FilledBitmap({8, 8}, 0x00FF0000);
    picture.FillRect({0, 0, 2, 8}, 0xFF0000FF);
    CStretchIcon icon;
    icon.Build({0, 0, 2, 2}, picture, {.level = 128});
    EXPECT_EQ(icon.GetBitmap().GetPixel(0, 0), 0x40000040u);
}

TEST(DPI, IsLimitedAndSetOnlyOnceByTheScreen) {
    for (const auto& [dpi, scale] : {std::pair{300, 2.0f}, {150, 1.5625f}, {0, 1.0f}}) {
        CDPI::SetDpi(dpi);
        CDPI::Initialise("farview DPI=120", 144, 144);
        EXPECT_EQ(CDPI::GetScale(), scale);
    }
}

}  // namespace
}  // namespace nfdraw
