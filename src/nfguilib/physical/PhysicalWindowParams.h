#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "desktop/DesktopWindow.h"
#include "nfguilib/graphics/Drawing.h"

class CVirtualPreset_SectionContainer;

namespace nfgui {

class CPhysicalWindow;
class CSkinBase;

using platform::Cursor;
using platform::CursorShape;
using platform::ScreenEdge;
using platform::WindowId;

enum class TopmostLevel { Normal = 0, Topmost = 1, KeptOnTop = 2 };
enum class MaximiseMode { None = 0, WorkArea = 1, WholeMonitor = 2 };

// How a new window is moved onto a monitor. Any flag switches that on.
enum PlacementFlag : unsigned {
    kPlaceOnMonitor = 0x01,  // the one nearest to the window
    kPlaceKeepVertical = 0x02,
    kPlaceKeepHorizontal = 0x04,
    kPlaceInWorkArea = 0x08,
    kPlaceOnCursorMonitor = 0x10,
    kPlaceOnCornerMonitor = 0x20,  // the one at the window's top left corner
};

struct CPhysicalWindowParams {
    // --- What it is --------------------------------------------------------------------------------------------------
    std::string title;
    std::vector<platform::Image> icons;  // in several sizes
    Cursor cursor;
    const CSkinBase* skin = nullptr;          // kept for the window's users
    CPhysicalWindow* parentWindow = nullptr;  // its owner: the window stays above it and is destroyed with it
    WindowId parentHandle = 0;                // an owner that neither is dragged along nor kept from closing itself
    bool child = false;       // its position counts from the owner's corner, and it moves with the owner
    bool menuWindow = false;  // never activated; closed by a press elsewhere
    bool menuEatsClosingClick = false;
    bool noActivatePopup = false;  // a tooltip: like a menu, but not closed by presses
    bool standardFrame = false;    // the window manager's
    bool verbose = false;

    // --- Where it opens ----------------------------------------------------------------------------------------------
    Rect rect;  // on the screen; follows the window
    bool centreOnCursorMonitor = false;
    std::optional<Rect> centreRect;  // centres it on that
    unsigned placementFlags = 0;
    Rect placementRect;  // unless empty, the window is kept inside
    Insets insets;       // parts that may hang over the edge
    bool show = true;
    bool noActivate = false;
    bool activateOnShow = false;
    TopmostLevel topmostLevel = TopmostLevel::Normal;
    bool taskbarButton = true;  // may have one
    bool alwaysTaskbarButton = false;

    // --- Its pixels --------------------------------------------------------------------------------------------------
    bool noBackBuffer = false;  // it asks with GM_PAINTSOURCE instead
    bool perPixelAlpha = false;
    // The back buffer starts blue, as a part of that picture, or else as red noise, which shows what was never drawn.
    bool fillBlue = false;
    const CBitmapDC* initialPicture = nullptr;
    Point initialPictureOrigin;

    // --- What the user may do ----------------------------------------------------------------------------------------
    bool mouseBlocked = false;  // buttons and window commands are ignored
    bool movable = true;
    bool moveFromAnywhere = false;  // not only by the caption
    bool snap = true;               // to the edges of the work area
    bool borderSizing = false;
    bool ownBorderDrag = false;  // right and bottom border only send GM_RESIZEDRAG; the owner does the resizing
    bool gripOnly = false;       // the bottom right corner is all the border there is
    int borderSize = CDPI::Scaled(5);
    int cornerSize = CDPI::Scaled(10);
    bool closeBox = true;
    bool maximisable = true;
    bool minimisable = true;
    bool dockable = false;
    bool topmostWhenDocked = true;
    Size dockedSize = {270, 156};                        // the width counts at the sides, the height at top and bottom
    std::function<void(Point onScreen)> openWindowMenu;  // for a right click on the caption, or Alt+Space

    // --- What it does by itself --------------------------------------------------------------------------------------
    bool trackMouse = true;
    int cursorHideDelayMs = 0;  // without mouse input; 0 never, negative always
    bool keepCursorWhilePressed = false;
    uint32_t autoCloseDelayMs = 0;  // unless a button or the wheel is used in it first
    bool closeOnOutsideClick = false;

    // --- Remembering its place ---------------------------------------------------------------------------------------
    bool saveState = false;              // when it is destroyed
    bool saveStatePeriodically = false;  // and 10 s after a change
    CVirtualPreset_SectionContainer* stateStore = nullptr;
    std::string stateFile;  // used without a store
    std::string stateSection;
    std::string stateKey;
    bool restoreMouseBlocked = true;
    bool forceTaskbarOnRestore = false;
};

}  // namespace nfgui
