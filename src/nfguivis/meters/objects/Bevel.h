#pragma once

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// How strongly a painted block seems to stand out. The light comes from the top left.
enum class Bevel { None = 0, Strong = 1, Medium = 2, Faint = 3, TwoLines = 4, ThreeLines = 5, Firm = 6 };

// The block lies inside the bitmap. `horizontal`: it is a piece of a bar that lies on its side.
void DrawBevel(CBitmapDC& bitmap, const Rect& block, Bevel style, bool horizontal);

}  // namespace nfgui
