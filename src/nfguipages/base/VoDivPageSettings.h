#pragma once

#include "desktop/DesktopWindow.h"
#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

struct CSelectorParams;
struct CVoDivWindowParams;

// How the pages of one window are laid out and worked. Aspects are width over height.
struct CVoDivPageSettings {
    // The values for that way of working the window, at the present display scale.
    void Init(const CVoDivWindowParams& window, const platform::Cursor& windowCursor = {});
    CVoDivPageSettings ForTextPages() const;  // with wider cells

    // The limits by which a selector on a page chooses its form. Narrow: it stands in a column.
    void SetupChoiceParams(CSelectorParams& params, bool narrow = false) const;

    float scale = CDPI::GetScale();

    // --- The grid ----------------------------------------------------------------------------------------------------
    float headedAspect = 4;  // the cell that rows and columns are chosen for, on a page with headings
    float plainAspect = 5;
    float cellAspect = 2;  // a cell is at least 0.8 times as flat as this
    int minRowHeight = 20;
    bool useWorkers = false;  // items are built on the page builder's threads

    // An item's text is (width - offset) / divisor high, at most as the item and at least the minimum.
    int textDivisor = 4;
    int textOffset = 0;
    int textMinimum = 14;

    // --- Input -------------------------------------------------------------------------------------------------------
    bool touch = false;
    bool remoteDesktop = false;    // bars are dragged without moving the cursor
    bool singleTapAdjust = false;  // one tap on a bar opens the adjust page, instead of two
    bool toolTips = true;
    float barSpeed = 1;
    platform::Cursor cursor;  // of menus and boxes
    int cursorHideDelayMs = 5000;

private:
    void SetupTouchChoiceParams(CSelectorParams& params, bool narrow) const;
};

}  // namespace nfgui
