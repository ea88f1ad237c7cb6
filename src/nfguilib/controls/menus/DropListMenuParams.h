#pragma once

#include "nfguilib/physical/PhysicalWindowParams.h"

namespace nfgui {

class CControlBitmapLib;
class CDropListItemList;
class CVirtualWindowManager;
class CWindowMessageCallback;

struct CDropListMenuParams {
    static constexpr int kAutomaticWidth = -1;

    CVirtualWindowManager* manager = nullptr;  // of the window that owns the menu's, and whose skin it takes
    CWindowMessageCallback* owner = nullptr;
    CDropListItemList* entries = nullptr;  // must outlive the open menu
    intptr_t reportValue = 0;              // the second value of CN_SELECTED

    // --- Place; on the screen. The menu computes its height ----------------------------------------------------------
    Rect rect = {CDPI::Scaled(30), CDPI::Scaled(30), CDPI::Scaled(200), CDPI::Scaled(200)};
    Rect ownerRect;  // of the control that opens it; chooses the monitor
    unsigned placementFlags = kPlaceOnMonitor;
    WindowId parentHandle = 0;

    // --- Look --------------------------------------------------------------------------------------------------------
    const CControlBitmapLib* frame = nullptr;  // of one of the popup elements
    int rows = 5;                              // shown at most
    int rowHeight = 0;
    int separatorHeight = 0;  // 0: from the row height
    int spacerHeight = 0;
    int textSize = 0;
    int scrollBarWidth = kAutomaticWidth;
    bool highlightDifferent = false;  // entries whose value is not the reference stand out
    int reference = 0;
    bool currentAtTop = false;
    Cursor cursor;

    // --- Behaviour ---------------------------------------------------------------------------------------------------
    bool activate = false;  // an ordinary window, which takes the keyboard
    bool eatClosingClick = false;
    bool closeOnOutsideClick = false;
    bool closeOnForeignPress = false;  // with a button that was not down when it opened
    uint32_t autoCloseMs = 0;
    bool wheelScrolls = true;
    bool hoverFollowsPointer = true;
    Size jitter = {6, 6};  // the first moves are ignored within this box
};

}  // namespace nfgui
