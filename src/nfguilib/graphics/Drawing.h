#pragma once

#include "nfdraw/BitmapDC.h"
#include "nfdraw/DPI.h"
#include "nfdraw/GuiUtil.h"
#include "platform/graphics/Geometry.h"

// The drawing names that the whole toolkit uses.
namespace nfgui {

using nfdraw::CBitmapDC;
using nfdraw::CDPI;
using nfdraw::CGrabBitmap;
using nfdraw::CGuiUtil;
using nfdraw::kFullLevel;
using nfdraw::Pixel;
using platform::Insets;
using platform::Point;
using platform::Rect;
using platform::Size;

// Pixels of this colour in the corners of a window's picture are cut out of the window.
constexpr Pixel kShapeKeyColour = 0xFFFF00FF;

}  // namespace nfgui
