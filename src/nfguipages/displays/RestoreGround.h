#pragma once

#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {

// Wipes what was drawn over the window's ground in that area. It presents nothing.
inline void RestoreGround(CVirtualWindowManager& window, const Rect& area) {
    CBitmapDC* const picture = window.GetPhysicalWindow() ? window.GetPhysicalWindow()->GetBitmap() : nullptr;
    if (picture && !area.IsEmpty()) picture->CopyRect(window.GetBackBuffer(), area, area.Origin());
}

}  // namespace nfgui
