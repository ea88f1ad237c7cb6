#pragma once

#include <vector>

#include "nfguilib/controls/UiControlParams.h"
#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

class CListControl;
class CListControlItemList_Interface;

// An owner's own placement of the entries.
class CListControlCustomLayout {
public:
    // Sets list.GetCell(i) for every entry and returns true, or leaves the placement to the list.
    virtual bool Layout(CListControl& /*list*/, const Rect& /*area*/, bool /*ensureVisible*/) { return false; }

protected:
    ~CListControlCustomLayout() = default;
};

struct CListControlColumn {
    int indent = 0;
    int width = 0;  // 0: the rest of the entry; a negative one ends the columns
    HorizontalAlign align = HorizontalAlign::Left;
};

// `elementId` is the element behind a framed entry, by default Element::MenuItem.
struct CListControlParams : CUiControlParams {
    // --- Form --------------------------------------------------------------------------------------------------------
    bool horizontal = false;         // entries run from left to right
    bool gridMode = false;           // all entries are shown at once, and nothing scrolls
    int columns = 10;                // of a grid, or the entries that a horizontal list shows
    int rows = 10;                   // of a grid
    bool balanceGrid = false;        // the first lines get one cell less, instead of the last being left short
    bool centreSingleEntry = false;  // in a horizontal grid
    bool fillToCount = false;        // few entries grow to fill the list
    float rowScale = 1;
    Insets margins;  // inside the frame
    CListControlCustomLayout* customLayout = nullptr;

    int vScrollBarWidth = 28;  // 0: none
    int hScrollBarHeight = 28;
    float scrollBarMinThumb = 0.1f;  // of the track

    // --- Look --------------------------------------------------------------------------------------------------------
    Element frameElement = Element::Panel;
    bool frameAllEntries = false;  // not only the selected and the highlighted ones
    bool wrapText = false;
    std::vector<CListControlColumn> columnDefs = {CListControlColumn{}};

    // --- Input -------------------------------------------------------------------------------------------------------
    bool focusOnPress = true;
    bool wheelSelects = false;    // instead of scrolling
    bool deselectOnMiss = false;  // a release beside the entries clears the selection instead of restoring it
    bool gapDeselects = false;    // so does dragging over a gap of a grid
    bool doubleClickActivates = true;
    // A finger slips as it lifts: the release counts where it was a moment earlier, 10 ms for every 16 of this.
    int releaseLookBack = 0;
    bool showToolTips = false;  // a cell that is held shows its text

    CListControlItemList_Interface* itemSource = nullptr;  // outlives the list; null: its own entries
};

}  // namespace nfgui
