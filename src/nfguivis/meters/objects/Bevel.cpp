#include "nfguivis/meters/objects/Bevel.h"

#include <array>

namespace nfgui {
namespace {

using Shade = Pixel (*)(Pixel);

// Each colour channel over 2, 4, 8 or 16.
template <int Divisor>
constexpr Pixel Part(Pixel pixel) {
    return pixel / Divisor & 0xFFU / Divisor * 0x010101;
}
constexpr Pixel Grey(Pixel level) {
    return level * 0x010101;
}

constexpr Shade kLightHalf = [](Pixel p) { return (p & nfdraw::kAlphaMask) + Part<2>(p) + Grey(128); };
constexpr Shade kLightQuarter = [](Pixel p) { return p - Part<4>(p) + Grey(63); };
constexpr Shade kLightEighth = [](Pixel p) { return p - Part<8>(p) + Grey(31); };
constexpr Shade kLightStrong = [](Pixel p) { return p - Part<4>(p) - Part<8>(p) + Grey(94); };
constexpr Shade kDark = [](Pixel p) { return p - Part<4>(p) - Part<8>(p); };
constexpr Shade kDarkEighth = [](Pixel p) { return p - Part<8>(p); };
constexpr Shade kDarkHalf = [](Pixel p) { return p - Part<2>(p); };
constexpr Shade kDarkSixteenth = [](Pixel p) { return p - Part<4>(p) - Part<16>(p); };

// Lines of pixels, from the edge inwards.
using Edge = std::array<Shade, 3>;
struct BevelShades {
    Edge lit;         // the top and the left
    Edge darkEnd;     // at the far end of the bar's piece
    Edge darkBorder;  // along its other side
};

constexpr BevelShades kStyles[] = {
    {},
    {{kLightHalf}, {kDark}, {kDark}},
    {{kLightQuarter}, {kDark}, {kDark}},
    {{kLightEighth}, {kDark}, {kDark}},
    {{kLightHalf, kLightQuarter}, {kDark, kDarkEighth}, {kDark, kDarkEighth}},
    {{kLightHalf, kLightStrong, kLightQuarter},
     {kDarkSixteenth, kDarkSixteenth, kDarkEighth},
     {kDarkHalf, kDarkSixteenth, kDarkEighth}},
    {{kLightStrong}, {kDark}, {kDark}},
};

void ShadeLines(CBitmapDC& bitmap, const Rect& block, bool rows, const Edge& first, const Edge& last) {
    const int count = rows ? block.height : block.width;
    const auto shade = [&](int line, Shade how) {
        if (!how || line < 0 || line >= count) return;
        bitmap.Transform(
            rows ? Rect{block.x, block.y + line, block.width, 1} : Rect{block.x + line, block.y, 1, block.height}, how);
    };
    for (int depth = 0; depth < static_cast<int>(first.size()); ++depth) {
        shade(depth, first[static_cast<size_t>(depth)]);
        shade(count - 1 - depth, last[static_cast<size_t>(depth)]);
    }
}

}  // namespace

void DrawBevel(CBitmapDC& bitmap, const Rect& block, Bevel style, bool horizontal) {
    if (style == Bevel::None) return;
    const auto index = static_cast<size_t>(style);
    const BevelShades& shades = kStyles[index < std::size(kStyles) ? index : 1];
    if ((horizontal ? block.width : block.height) > 1)
        ShadeLines(bitmap, block, !horizontal, shades.lit, shades.darkEnd);
    ShadeLines(bitmap, block, horizontal, shades.lit, shades.darkBorder);
}

}  // namespace nfgui
