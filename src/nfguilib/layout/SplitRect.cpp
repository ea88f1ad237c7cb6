#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

RectPair CutAt(const Rect& rect, int leftEnd, int rightStart) {
    return {Rect::FromEdges(rect.x, rect.y, leftEnd, rect.Bottom()),
            Rect::FromEdges(rightStart, rect.y, rect.Right(), rect.Bottom())};
}

RectPair BothTransposed(const RectPair& pair) {
    return {Transposed(pair.first), Transposed(pair.second)};
}

}  // namespace

RectPair SplitRectAcross(const Rect& rect, int leftWidth, int gap) {
    return CutAt(rect, rect.x + leftWidth, rect.x + leftWidth + gap);
}

RectPair SplitRectAcrossRight(const Rect& rect, int rightWidth, int gap) {
    return SplitRectAcross(rect, rect.width - rightWidth - gap, gap);
}

RectPair SplitRectAcrossRatio(const Rect& rect, float ratio, int gap) {
    const double middle = static_cast<float>(rect.width) * ratio + static_cast<float>(rect.x);
    return CutAt(rect, static_cast<int>(middle - gap * 0.5), static_cast<int>(middle + gap * 0.5));
}

RectPair SplitRectDown(const Rect& rect, int topHeight, int gap) {
    return BothTransposed(SplitRectAcross(Transposed(rect), topHeight, gap));
}

RectPair SplitRectDownRatio(const Rect& rect, float ratio, int gap) {
    return BothTransposed(SplitRectAcrossRatio(Transposed(rect), ratio, gap));
}

}  // namespace nfgui
