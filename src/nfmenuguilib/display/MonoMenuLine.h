#pragma once

#include "nfmenuguilib/tree/NfMenuScreen.h"

namespace nfgui {

// By how much the frame around the focused line reaches beyond its ends.
constexpr int kMonoFocusPixels = 2;

// Paints a line of the menu in black and white, over a black ground. Its top and bottom rows are shared with its
// neighbours and belong to the frame of the focus. `text` gets its box and colours here.
void PaintMonoMenuLine(CBitmapDC& target, const Rect& line, const CNfMenuLineContent& content, const CBitmapDC& icons,
                       CTextDrawParams& text);

}  // namespace nfgui
