#pragma once

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

class CWindowCore;

// Drags a whole window, so that the point where it was grabbed stays under the cursor.
class CEasyMove {
public:
    explicit CEasyMove(CWindowCore& core) : core_(core) {}

    void Begin();  // if the window is movable
    void Move();
    void End();
    bool IsDragging() const { return isDragging_; }
    int GetDragDistance() const;  // the larger of across and down

private:
    CWindowCore& core_;
    bool isDragging_ = false;
    Point start_;
    Point grabOffset_;
};

}  // namespace nfgui
