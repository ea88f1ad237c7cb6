#include <cmath>

#include <gtest/gtest.h>

#include "nfguilib/graphics/BrushedAluminum.h"
#include "nfguilib/graphics/Gradient.h"
#include "support/TextPictures.h"

namespace nfgui {
namespace {

TEST(MonoBuffer, RendersInEveryModeAndClips) {
    using enum MonoRenderMode;
    const CMonoBuffer map = CGradient({1000, 1000}).Build({4, 4});
    const CBitmapDC halfMask = FilledBitmap({1, 1}, 0x80000000);
    const struct {
        CMonoRenderParams params;
        Pixel expected;
    } cases[] = {
        {{.mode = Tint, .factors = {8000, 4000, 32000}}, 0x117A3DFF},
        {{.mode = Offset, .offsets = {1, 2, 250}, .gain = 16}, 0x113F40FF},
        {{.mode = Modulate, .gain = 1049}, 0x11FF8040},
        {{.mode = Modulate, .gain = 0, .mask = &halfMask}, 0x11402010},
        {{.mode = Add}, 0x11FDBD9D},
        {{.mode = Table, .factors = {8000, 4000, 0}, .tableAlpha = 0xE0}, 0xE0793C00},
    };
    for (const auto& test : cases) {
        CBitmapDC target = FilledBitmap({3, 2}, 0x11804020);
        map.Render(target, {-1, 0}, test.params);
        map.Render(target, {2, 1}, test.params);
        EXPECT_EQ(target.GetPixel(2, 1), test.expected) << static_cast<int>(test.params.mode);
        EXPECT_EQ(InkOf(target, 0x11804020), (Rect{2, 1, 1, 1}));
    }
}

TEST(Gradient, RunsFromTopToBottomAndStaysLevelBeyondItsEnds) {
    const CMonoBuffer ramp = CGradient({1000, 3000}).Build({10, 100}, 1, 0);
    EXPECT_NEAR(ramp.Row(0)[0], 1020, 5);
    EXPECT_NEAR(ramp.Row(49)[9], 2000, 5);
    EXPECT_NEAR(ramp.Row(99)[0], 3000, 5);

    const CMonoBuffer steep = CGradient({1000, 3000}, true).Build({101, 101}, 40, 40);
    EXPECT_EQ(steep.Row(0)[0], 1000);
    EXPECT_NEAR(steep.Row(50)[50], 3000, 5);
    EXPECT_EQ(steep.Row(100)[100], 1000);
}

TEST(BrushedAluminum, IsStreakedAlongTheRows) {
    constexpr int kSide = 512, kMean = 1535;
    CBrushedAluminum metal;
    metal.Generate({kSide + 1, kSide + 1});
    const auto meanProduct = [&noise = metal.GetNoise()](Point shift) {
        double sum = 0;
        for (int y = 0; y < kSide; ++y)
            for (int x = 0; x < kSide; ++x)
                sum += (noise.Row(y)[x] - kMean) * (noise.Row(y + shift.y)[x + shift.x] - kMean);
        return sum / (kSide * kSide);
    };
    const double variance = meanProduct({});
    EXPECT_NEAR(std::sqrt(variance), 59, 3);
    EXPECT_GT(meanProduct({1, 0}) / variance, 0.99);
    EXPECT_NEAR(meanProduct({0, 1}) / variance, 0, 0.05);
}

}  // namespace
}  // namespace nfgui
