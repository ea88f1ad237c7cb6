#pragma once

#include "nfguilib/skins/ControlBitmapLib.h"
#include "nfguilib/skins/SkinRecords.h"

namespace nfgui {

// A draw request while it is served, with the steps from which the skins put their elements together.
struct CElementJob {
    explicit CElementJob(const CSkinDrawParams& params);

    bool Has(uint32_t flag) const { return (request.drawFlags & flag) != 0; }
    // What is pressed moves one pixel right and down.
    Point PressShift() const { return Has(DrawFlag::kPressed) ? Point{1, 1} : Point{}; }

    // A picture of the frame at the element's size and in its layout, with straight alpha; empty when there is none.
    CBitmapDC Stretch(const CControlBitmapLib& frame, int state, int extentShift = 0) const;

    // The steps that draw into the target. None of them leaves the element's rectangle.
    void CopyBackground() const;
    void Blit(const CBitmapDC& premultiplied) const;
    void DrawOverlay() const;
    void DrawCaption() const;

    // The small pointer that stands on the lower edge of the frame's indicator room, in an element that has its corner
    // at `origin` of the bitmap.
    void DrawIndicator(CBitmapDC& bitmap, Point origin, const CControlBitmapLib& frame, const CBitmapDC& pointer) const;

    const CSkinDrawParams& request;
    CBitmapDC& target;
    const Rect rect;
    const Size size;
};

}  // namespace nfgui
