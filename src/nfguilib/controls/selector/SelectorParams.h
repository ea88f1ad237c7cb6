#pragma once

#include <vector>

#include "nfguilib/controls/UiControlParams.h"

namespace nfgui {

// Sizes are pixels, aspects width over height.
struct CSelectorParams : CUiControlParams {
    CSelectorParams() { elementId = Element::LargeButton; }

    bool gridAllowed = true;
    Size minGridCell = {100, 22};
    float minGridAspect = 1.5;
    int maxGridRows = 3;
    bool allowTallGrid = false;  // more rows than columns
    bool balanceRows = true;     // the first rows hold one cell less each, instead of the last being left short

    bool listAllowed = true;
    Size minListCell = {30, 15};
    int maxListColumns = 99;
    int maxListRows = 99;
    float listAspect = 3;     // wanted for a cell
    float listMaxAspect = 0;  // a cell narrower than 60 pixels must be at least as flat as this
    bool shrinkListTexts = false;
    const CTypeFace* listTypeFace = nullptr;  // null: one that suits the row height

    Element frameStyle = Element::Panel;  // around the drop list; Plain: none
    int menuRows = 20;                    // these go to the drop list as they are; -1 leaves its default
    int minRowHeight = -1;
    int maxRowHeight = -1;
    int minMenuWidth = 150;
    int maxMenuWidth = 400;
    int menuScrollBarWidth = 0;
    bool noArrowArea = false;
    bool openUpward = false;
};

struct SelectorGrid {
    int columns = 0;
    int rows = 0;
    bool fits = false;
};

// Whether that many items make a grid of buttons, or a list, within the limits of the record.
SelectorGrid FitGrid(const CSelectorParams& params, int count);
SelectorGrid FitList(const CSelectorParams& params, int count);

// The rectangles of the buttons, whose faces are smaller by the margins.
std::vector<Rect> PlaceGridButtons(const CSelectorParams& params, const SelectorGrid& grid, int count,
                                   const Insets& faceMargins);

}  // namespace nfgui
