#pragma once

#include "nfdraw/BitmapDC.h"
#include "nfdraw/Resample.h"

namespace nfdraw {

struct StretchIconOptions {
    Rect from;               // the block of the source; empty: all of it
    float scale = 1;         // of the size that would just fit; only with keepAspect
    int level = kFullLevel;  // opacity
    bool keepAspect = true;  // then the picture is never enlarged, and a box without width or height gets the picture's
};

// A picture fitted into a box, centred, and kept ready to be drawn there.
class CStretchIcon {
public:
    // The source has straight alpha.
    void Build(const Rect& box, const CBitmapDC& source, const StretchIconOptions& options = {});
    void Draw(CBitmapDC& target) const;

    const CBitmapDC& GetBitmap() const { return bitmap_; }  // of the box's size, premultiplied
    const Rect& GetBox() const { return box_; }

    // The scaling alone. An area without width and height means the whole bitmap. Nothing is drawn into less than
    // 2 x 2 pixels.
    static void Resize(const CBitmapDC& source, CBitmapDC& target, Rect from, Rect to,
                       ResampleFilter filter = ResampleFilter::Automatic);

private:
    CBitmapDC bitmap_;
    Rect box_;
};

}  // namespace nfdraw
