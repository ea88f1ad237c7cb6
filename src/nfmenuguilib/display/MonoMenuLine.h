#pragma once

#include "nfmenuguilib/tree/NfMenuScreen.h"

namespace nfgui {

// Paints a line of the menu in black and white. Its top and bottom rows are shared with its neighbours, and are left to
// the black ground. `text` gets its box and colours here.
void PaintMonoMenuLine(CBitmapDC& target, const Rect& line, const CNfMenuLineContent& content, const CBitmapDC& icons,
                       CTextDrawParams& text);

// The frame of the focus. It covers a row of each neighbour, so it is painted after them.
void PaintMonoMenuFocus(CBitmapDC& target, const Rect& line);

}  // namespace nfgui
