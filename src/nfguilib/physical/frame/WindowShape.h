#pragma once

#include <optional>
#include <vector>

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// The runs of pixels, each one row high, that CPhysicalWindow::SetWindowShape cuts out.
std::vector<Rect> FindShapeHoles(const CBitmapDC& picture, std::optional<Pixel> keyColour, int cornerSize);

}  // namespace nfgui
