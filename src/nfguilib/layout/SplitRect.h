#pragma once

#include "nfguilib/graphics/Drawing.h"

// Cuts a rectangle in two with a gap between. A part that does not fit gets a width or height of 0 or less, which
// callers take as "not shown".
//
//     const auto [label, field] = SplitRectAcross(row, 120, 4);
namespace nfgui {

struct RectPair {
    Rect first;  // the left or the upper one
    Rect second;
};

RectPair SplitRectAcross(const Rect& rect, int leftWidth, int gap);
RectPair SplitRectAcrossRight(const Rect& rect, int rightWidth, int gap);
RectPair SplitRectAcrossRatio(const Rect& rect, float ratio, int gap);  // the gap's middle lies at the ratio
RectPair SplitRectDown(const Rect& rect, int topHeight, int gap);
RectPair SplitRectDownRatio(const Rect& rect, float ratio, int gap);

// Exchanges the axes, so that what is laid out across can be laid out down.
constexpr Rect Transposed(const Rect& rect) {
    return {rect.y, rect.x, rect.height, rect.width};
}

}  // namespace nfgui
