#pragma once

#include "nfguivis/meters/objects/BaselineText.h"

namespace nfgui {

class CSkinBase;

// Sizes are pixels.
struct CFlexMetersSettings {
    static constexpr int kAutomaticSpacing = -1;

    Rect rect;
    CBitmapDC* externalBitmap = nullptr;  // drawn into at `rect`; null: the meter has a back buffer of its own
    const CSkinBase* skin = nullptr;
    bool horizontal = false;  // objects lie above each other, and bars on their side

    Insets margins = Insets::All(3);
    int border = 0;  // added to every margin
    int inset = 0;   // the same, but not before a leading scale or beside the labels
    int spacing = kAutomaticSpacing;
    int groupGap = 0;
    Insets groupFrameMargins = Insets::All(2);  // all 0: groups have no frames
    int minObjectSize = 3;                      // to keep it, first the scales go and then the spacing
    Point extraOffset;                          // x along the row, y along the bars
    bool flat = false;                          // no bevels
    bool debugOutline = false;

    int labelColumnWidth = 0;  // left of horizontal bars
    int labelRowHeight = 0;    // below vertical ones
    BaselineTextStyle label{.shadow = true};
    int labelIndent = 0;
    int labelOffset = 2;
};

}  // namespace nfgui
