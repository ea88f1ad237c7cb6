#pragma once

#include <cstdint>
#include <string>

#include "desktop/DesktopWindow.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/graphics/FrameScaler.h"
#include "nfguilib/skins/SkinIds.h"
#include "nfguilib/text/TextStyle.h"

namespace nfgui {

class CTypeFace;
class CVirtualWindow;
class CVirtualWindowManager;
class CWindowMessageCallback;

// What every control's own creation record derives from. Create copies it. A control reads the fields that make sense
// for it. Those with a code in their comment only say how it starts: see CUiControlBase for who keeps them.
struct CUiControlParams {
    // --- Where it is, and whom it tells ------------------------------------------------------------------------------
    CVirtualWindowManager* manager = nullptr;
    CVirtualWindow* parent = nullptr;
    Rect rect;                                       // GM_SETRECT
    CWindowMessageCallback* notifyTarget = nullptr;  // null: the physical window, then the manager's owner
    intptr_t userData = 0;                           // handed back in every notification

    // --- State and behaviour -----------------------------------------------------------------------------------------
    bool visible = true;  // GM_SHOW
    bool drawOnCreate = true;
    bool locked = false;  // takes no input; GM_DISABLE
    bool grayed = false;  // only looks so; GM_SETGRAYED
    bool dragMovesWindow = false;
    bool wheelEnabled = true;
    bool mouseSwipe = false;  // in a list, a press with the mouse starts a swipe as a finger's does
    bool tooltipsEnabled = true;
    std::string toolTipText;
    bool debugPrint = false;

    // --- Look --------------------------------------------------------------------------------------------------------
    Element elementId = Element::Default;  // GM_SETELEMENT; Default: the control's own
    int drawLevel = kFullLevel;            // opacity
    bool alphaTarget = false;              // drawn for a window with per-pixel alpha
    bool onLook = false;
    bool highlightDifferent = false;  // a value that differs from its reference stands out
    platform::Cursor popupCursor;     // of a drop list's menu

    CStringAbbr text;
    const CTypeFace* typeFace = nullptr;
    int textSize = 0;  // pixels

    bool hasImage = false;
    SkinPicture bitmapId = {};
    float imageScale = 1;

    // HorizontalThreePart divides the face into the label and a side part, at `labelThreshold` pixels from the left.
    FrameLayout labelMode = FrameLayout::NineSlice;
    int labelThreshold = 0;
    int indicatorSize = 0;  // 0: from the width
    float indicatorScale = 1;
    float aspect = 1;  // the indicator's width over its height

    // --- Idle: no program sets these, so their defaults hold ---
    TextLines textLines = TextLines::AsGiven;
    TextFit textFit = TextFit::Shrink;
};

}  // namespace nfgui
