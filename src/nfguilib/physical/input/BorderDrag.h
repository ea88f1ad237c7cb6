#pragma once

#include "nfguilib/messages/WindowCodes.h"

namespace nfgui {

class CWindowCore;

// Sizing a window by its border. With borderSizing the window follows the pointer and its owner may correct each step
// (GM_SIZING); with ownBorderDrag the owner is only told the size that the user wants (GM_RESIZEDRAG).
class CBorderDrag {
public:
    explicit CBorderDrag(CWindowCore& core) : core_(core) {}

    SizingBorder HitTest(Point inWindow) const;

    // Points are on the screen. Each says whether the input was for the border.
    bool Begin(Point point);
    bool Move(Point point);  // also shows the sizing cursors
    bool End();
    bool IsActive() const { return border_ != SizingBorder::None; }

private:
    SizingBorder FindDraggable(Point point) const;
    bool SizesByItself() const;
    void SizeTo(Rect wanted);

    CWindowCore& core_;
    SizingBorder border_ = SizingBorder::None;
    bool sizesByItself_ = false;
    Point startPoint_;
    Rect startRect_;
};

}  // namespace nfgui
