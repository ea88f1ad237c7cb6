#pragma once

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/physical/PhysicalWindowParams.h"
#include "nfguilib/skins/SkinIds.h"

namespace nfgui {

// How a main window is made: all that a physical window takes, and its looks. Without a skin it makes a default one of
// its own.
struct CMainWindowParams : CPhysicalWindowParams {
    CMainWindowParams() {
        rect = {CDPI::Scaled(100), CDPI::Scaled(100), CDPI::Scaled(500), CDPI::Scaled(300)};
        borderSizing = true;
        title = "Hello World!";
    }

    CStringAbbr title;  // in several lengths; takes the place of the physical window's
    bool ownTitleBar = true;
    bool hideTitle = false;
    const CBitmapDC* logo = nullptr;        // becomes the window's icon; straight alpha
    bool titleLogo = true;                  // and is shown in the title bar
    const CBitmapDC* iconSource = nullptr;  // a picture before the title; must outlive the window

    Element frameStyle = Element::Default;
    bool sizeGrip = false;
    bool borderFlag = false;  // a coloured line around the window
    Pixel borderColour = 0xFFFF00;
    bool alwaysActive = false;
    bool redrawOnSize = false;  // all controls get GM_REDRAW after each change of size
    bool dpiAware = true;       // takes the desktop's resolution, unless one is set already
};

}  // namespace nfgui
