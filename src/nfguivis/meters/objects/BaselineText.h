#pragma once

#include <string_view>

#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

// How the numbers of a scale and the names of groups look. Colours are 0xRRGGBB.
struct BaselineTextStyle {
    const CTypeFace* font = nullptr;
    bool shadow = false;
    Pixel colour = 0xFFFFFF;
    Pixel shadowColour = 0x808080;
};

// One line that stands on `anchor.y`, and begins, ends or has its middle at `anchor.x`. It is not fitted.
void DrawBaselineText(CBitmapDC& target, Point anchor, HorizontalAlign align, std::string_view text,
                      const BaselineTextStyle& style, const Rect& clip);

int GetAscent(const CTypeFace* font);  // from the top of a line to its baseline

}  // namespace nfgui
