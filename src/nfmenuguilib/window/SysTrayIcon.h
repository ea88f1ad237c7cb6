#pragma once

#include "nfguilib/physical/PhysicalWindow.h"

namespace nfgui {

// The menu window's icon in the desktop's notification area, where an icon is a small window. Nothing shows it so far.
class CSysTrayIcon {
public:
    ~CSysTrayIcon() { Hide(); }

    void Hide() {
        if (icon_.IsCreated()) icon_.Destroy();
    }

private:
    CPhysicalWindow icon_;
};

}  // namespace nfgui
