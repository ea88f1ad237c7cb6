#pragma once

#include "nfdraw/BitmapDC.h"
#include "nfdraw/Resample.h"

namespace nfdraw {

// The part of a window's border that is dragged.
enum class SizingBorder { None, TopLeft, Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left };

// Operations on two bitmaps, and on rectangles. `from` is a block of the source as in CBitmapDC::CopyRect: all of it
// when left out.
class CGuiUtil {
public:
    CGuiUtil() = delete;

    // Lays a premultiplied picture over the target.
    static void Blit(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from = {});
    // Lightens the target where the source is above mid-grey and darkens it where below, by the source's alpha.
    static void OverlayBlend(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from = {});
    static void CopyAlpha(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from = {});
    // Makes the target transparent where the source is opaque.
    static void CutAlpha(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from = {});

    // A factorY of 0 means factorX. Sizes are cut to whole pixels.
    [[nodiscard]] static CBitmapDC ScaleBitmap(const CBitmapDC& source, float factorX, float factorY = 0);
    // Does nothing when a block is empty or does not lie inside its bitmap.
    static void ResampleBitmap(const CBitmapDC& source, CBitmapDC& target, const Rect& from, const Rect& to,
                               ResampleFilter filter = ResampleFilter::Average);

    // Keeps a rectangle within the two sizes by moving the dragged edges. No border counts as bottom right.
    static void LimitSizingRect(Rect& rect, SizingBorder border, Size least, Size most);
    // Moves the rectangle into the bounds, and cuts it down to them if it is larger.
    static void FitRect(Rect& rect, const Rect& bounds, bool horizontally = true, bool vertically = true);

    // --- Idle: no program sets these, so their defaults hold ---
    enum class BlendOperation {
        StraightOver = 0,  // neither side is premultiplied; the result is
        PremultipliedOver = 6,
    };
    static void BlendBlit(CBitmapDC& target, Point to, const CBitmapDC& source, const Rect& from,
                          BlendOperation operation);
    // Factors count in 1/256. An area that is all zero means the whole bitmap.
    static void TintRect(CBitmapDC& bitmap, const Rect& area, int red, int green, int blue);
    static Pixel ScaleColour256(Pixel colour, int factor);  // alpha becomes 0
};

}  // namespace nfdraw
