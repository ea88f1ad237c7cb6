#pragma once

#include <string_view>

#include "nfguilib/graphics/Drawing.h"
#include "nfguilib/text/TypeFace.h"

namespace nfgui {

// The numbers along the axes of an analyser.
class CAxisLabels {
public:
    // The height before the display scale. The ground is what the labels stand on; both colours are 0xRRGGBB.
    void SetStyle(int fontHeight, Pixel colour, Pixel ground = 0);

    int GetHeight() const { return font_.GetLineHeight(); }
    int GetWidth(std::string_view text) const { return font_.GetTextWidth(text); }

    // Around the point, but moved so far that it lies inside the room. Grid lines under it are wiped out.
    Rect Place(std::string_view text, Point centre, const Rect& room) const;
    Rect Draw(CBitmapDC& target, std::string_view text, Point centre, const Rect& room) const;  // returns that place

private:
    CTypeFace font_;
    Pixel colour_ = 0xFFFFFF, ground_ = 0;
};

}  // namespace nfgui
