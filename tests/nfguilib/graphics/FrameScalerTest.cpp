#include <gtest/gtest.h>

#include "nfguilib/graphics/FrameScaler.h"
#include "nfguilib/graphics/TransparentFrame.h"
#include "support/TextPictures.h"

namespace nfgui {
namespace {

TEST(FrameScaler, NineSliceRepeatsTheLastLinesOfTheFirstCorner) {
    const CBitmapDC source = BitmapOf({"ab-cd", "ef-gh", "-----", "ij-kl"});
    const CBitmapDC other = BitmapOf({"AB-CD", "EF-GH", "-----", "IJ-KL"});
    const Insets corners{2, 2, 2, 1};
    const auto scaled = [&](auto... arguments) { return TextOf(CFrameScaler::ScaleNineSlice(source, arguments...)); };

    EXPECT_EQ(scaled(corners, Size{6, 5}), (TextPicture{"abbbcd", "efffgh", "efffgh", "efffgh", "ijjjkl"}));
    EXPECT_EQ(scaled(corners, Size{6, 5}, true), (TextPicture{"abbbcd", "efffgh", "ef..gh", "ef..gh", "ijjjkl"}));
    EXPECT_EQ(scaled(Insets{2, 2, 2, -1}, Size{5, 3}), (TextPicture{"abbcd", "effgh", "....."}));
    EXPECT_EQ(scaled(corners, Size{2, 2}), (TextPicture{"ad", "il"})) << "too small: the outermost lines remain";
    EXPECT_EQ(
        scaled(corners, Size{5, 3}, false, CornerChoice{&other, CornerChoice::kBottomRight | CornerChoice::kSkipRight}),
        (TextPicture{"abb-c", "eff-g", "ijj-K"}));
    EXPECT_EQ(scaled(corners, Size{0, 3}), TextPicture{});
}

TEST(FrameScaler, TheMiddlePieceFollowsTheExtent) {
    const auto scaled = [](const TextPicture& source, FrameLayout layout, int extent, ThreePartCuts cuts, Size size) {
        return TextOf(CFrameScaler::ScaleFrame(BitmapOf(source), layout, extent, {}, cuts, size));
    };
    const TextPicture across{"[1<>2]", "(3{}4)"};
    const ThreePartCuts acrossCuts{{1, 1, 2, 1}, {4, 1, 5, 1}};
    constexpr auto kAcross = FrameLayout::HorizontalThreePart;
    EXPECT_EQ(scaled(across, kAcross, 5, acrossCuts, {9, 3}), (TextPicture{"[111<>22]", "[111<>22]", "(333{}44)"}));
    EXPECT_EQ(scaled(across, kAcross, -7, acrossCuts, {4, 2}), (TextPicture{"[22]", "(44)"}));
    EXPECT_EQ(scaled(across, kAcross, 70, acrossCuts, {4, 2}), (TextPicture{"[11]", "(33)"}));

    EXPECT_EQ(
        scaled({"a-b", "c=d", "e~f", "g_h"}, FrameLayout::VerticalThreePart, 3, {{1, 1, 2, 1}, {1, 3, 2, 3}}, {4, 6}),
        (TextPicture{"a--b", "a--b", "c==d", "e~~f", "e~~f", "g__h"}));
}

TEST(TransparentFrame, ShowsTheGroundAroundALivePicture) {
    constexpr Pixel kGround = 0x606060, kLive = 0x00C000, kRing = 0xFFFFFF00;
    const CBitmapDC ground = FilledBitmap({30, 30}, kGround);
    CBitmapDC outside({5, 5}), opening = FilledBitmap({5, 5}, 0xFF000000), ring({5, 5}), nothing({5, 5});
    outside.DrawFrame(outside.GetRect(), 0xFF000000);
    opening.DrawFrame(opening.GetRect(), 0);
    ring.DrawFrame(ring.GetRect(), kRing);
    const Rect place{3, 4, 10, 8};
    const CTransparentFrameParams relief{&ground,        &outside,      &nothing,      &ring,
                                         Insets::All(2), {9, 9, 10, 8}, place.Origin()};
    CTransparentFrameParams window = relief;
    window.frameA = &nothing;
    window.frameB = &opening;
    window.mode = TransparentFrameMode::Window;

    const struct {
        const CTransparentFrameParams& params;
        bool highlighted;
        Pixel edge;
    } cases[] = {{relief, false, kGround}, {relief, true, kRing}, {window, true, kGround}};
    for (const auto& test : cases) {
        CTransparentFrame frame;
        frame.Prepare(test.params);
        CBitmapDC target = FilledBitmap({20, 20}, kLive), expected = target;
        frame.Draw(target, test.highlighted);
        expected.DrawFrame(place, test.edge);
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 20; ++x)
                ASSERT_NEAR(nfdraw::GreenOf(target.GetPixel(x, y)), nfdraw::GreenOf(expected.GetPixel(x, y)), 1)
                    << x << ", " << y;
    }
}

}  // namespace
}  // namespace nfgui
