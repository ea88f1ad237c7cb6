#include "nfdraw/GuiUtil.h"

#include <algorithm>

#include "platform/signal/TargetClones.h"

namespace nfdraw {
namespace {

enum class MovingEdge { Neither, Start, End };

void LimitSpan(int& start, int& length, MovingEdge moving, int least, int most) {
    if (moving == MovingEdge::Neither) return;
    const int limited = std::max(std::min(length, most), least);
    if (moving == MovingEdge::Start) start += length - limited;
    length = limited;
}

void FitSpan(int& start, int& length, int boundsStart, int boundsLength) {
    length = std::min(length, boundsLength);
    start = std::min(std::max(start, boundsStart), boundsStart + boundsLength - length);
}

CORVEX_TARGET_CLONES __attribute__((flatten)) void CompositeOver(CBitmapDC& target, Point to, const CBitmapDC& source,
                                                                 const Rect& from) {
    target.CombineWith(source, from, to, [](Pixel top, Pixel bottom) { return Over(top, bottom); });
}

}  // namespace

void CGuiUtil::Blit(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from) {
    CompositeOver(target, to, source, from);
}

void CGuiUtil::OverlayBlend(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from) {
    target.CombineWith(source, from, to, [](Pixel top, Pixel bottom) {
        const int alpha = AlphaOf(top);
        const auto mix = [alpha](int over, int under) { return (alpha * over + (255 - alpha) * under) / 256; };
        const auto overlay = [&](int over, int under) { return mix(std::clamp(under + over - 128, 0, 255), under); };
        return MakePixel(mix(alpha, AlphaOf(bottom)), overlay(RedOf(top), RedOf(bottom)),
                         overlay(GreenOf(top), GreenOf(bottom)), overlay(BlueOf(top), BlueOf(bottom)));
    });
}

void CGuiUtil::CopyAlpha(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from) {
    target.CombineWith(source, from, to, [](Pixel top, Pixel bottom) { return WithAlpha(bottom, AlphaOf(top)); });
}

void CGuiUtil::CutAlpha(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from) {
    target.CombineWith(source, from, to, [](Pixel top, Pixel bottom) {
        return WithAlpha(bottom, (255 - AlphaOf(top)) * AlphaOf(bottom) / 256);
    });
}

CBitmapDC CGuiUtil::ScaleBitmap(const CBitmapDC& source, float factorX, float factorY) {
    const Size size{static_cast<int>(static_cast<float>(source.GetWidth()) * factorX),
                    static_cast<int>(static_cast<float>(source.GetHeight()) * (factorY == 0 ? factorX : factorY))};
    return Resampled(source, source.GetRect(), size, ResampleFilter::Automatic);
}

void CGuiUtil::ResampleBitmap(const CBitmapDC& source, CBitmapDC& target, const Rect& from, const Rect& to,
                              ResampleFilter filter) {
    if (target.GetRect().Contains(to)) target.CopyRect(Resampled(source, from, to.GetSize(), filter), {}, to.Origin());
}

void CGuiUtil::LimitSizingRect(Rect& rect, SizingBorder border, Size least, Size most) {
    using enum SizingBorder;
    if (border == None) border = BottomRight;
    const auto isOneOf = [border](SizingBorder a, SizingBorder b, SizingBorder c) {
        return border == a || border == b || border == c;
    };
    const auto moving = [](bool start, bool end) {
        return start ? MovingEdge::Start : end ? MovingEdge::End : MovingEdge::Neither;
    };
    LimitSpan(rect.x, rect.width, moving(isOneOf(TopLeft, Left, BottomLeft), isOneOf(TopRight, Right, BottomRight)),
              least.width, most.width);
    LimitSpan(rect.y, rect.height, moving(isOneOf(TopLeft, Top, TopRight), isOneOf(BottomLeft, Bottom, BottomRight)),
              least.height, most.height);
}

void CGuiUtil::FitRect(Rect& rect, const Rect& bounds, bool horizontally, bool vertically) {
    if (horizontally) FitSpan(rect.x, rect.width, bounds.x, bounds.width);
    if (vertically) FitSpan(rect.y, rect.height, bounds.y, bounds.height);
}

// --- Idle: no program switches these on ---

void CGuiUtil::BlendBlit(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from,
                         BlendOperation operation) {
    if (operation == BlendOperation::PremultipliedOver) return CompositeOver(target, to, source, from);
    target.CombineWith(source, from, to,
                       [](Pixel top, Pixel bottom) { return Over(Premultiplied(top), Premultiplied(bottom)); });
}

void CGuiUtil::TintRect(CBitmapDC& bitmap, const Rect& area, int red, int green, int blue) {
    bitmap.ScaleColour(area == Rect{} ? bitmap.GetRect() : area, red, green, blue);
}

Pixel CGuiUtil::ScaleColour256(Pixel colour, int factor) {
    return MakePixel(0, RedOf(colour) * factor >> 8, GreenOf(colour) * factor >> 8, BlueOf(colour) * factor >> 8);
}

}  // namespace nfdraw
