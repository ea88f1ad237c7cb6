#pragma once

#include "nfguilib/physical/PhysicalWindow.h"

class CVirtualPreset_file;

namespace nfgui {

// A window that shows the menu magnified, to judge it at the size of a small display. It can be dragged anywhere, and
// remembers its place.
class CZoomTest : private CWindowMessageCallback {
public:
    // isGreyPanel: in the 16 greys that an LCD module makes of the green channel.
    CZoomTest(Size source, int zoom, bool isGreyPanel, CVirtualPreset_file* settings);

    void Update(const CBitmapDC& source);

private:
    bool OnWindowMessage(const WindowMessage& message) override;

    const Size sourceSize_;
    const int zoom_;
    const bool isGreyPanel_;
    CBitmapDC shown_;
    CPhysicalWindow window_;
};

}  // namespace nfgui
