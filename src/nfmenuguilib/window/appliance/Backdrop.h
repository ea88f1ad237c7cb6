#pragma once

#include "nfguilib/physical/PhysicalWindow.h"

namespace nfgui {

// A black window at a front panel's place. Made before the menu window, it hides the machine's desktop there while the
// menus are built, and when their window has been moved off. A click on it brings that window to the front.
class CBackdrop : private CWindowMessageCallback {
public:
    CBackdrop(const Rect& rect, CPhysicalWindow& menuWindow);

private:
    bool OnWindowMessage(const WindowMessage& message) override;

    CPhysicalWindow& menuWindow_;
    CPhysicalWindow window_;
};

}  // namespace nfgui
