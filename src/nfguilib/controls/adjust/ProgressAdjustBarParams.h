#pragma once

#include <cstdint>

#include "nfguilib/controls/UiControlParams.h"

namespace nfgui {

class CProgressAdjustBar;

// How far a direct drag moves the bar.
enum class DirectScale {
    Width = 0,   // the control's width is the whole range; ten times finer with Shift
    Medium = 2,  // between the two
    Fine = 3,    // twenty pixels are one unit of the value
};

// `text` holds a format for each length, such as "Drive: %.1f dB".
struct CProgressAdjustBarParams : CUiControlParams {
    // --- Value -------------------------------------------------------------------------------------------------------
    float minimum = 0;
    float maximum = 100;
    int steps = 1;     // values are multiples of 1 / steps; 0: not rounded
    float value = 50;  // at the start
    bool startCentred = false;
    float reference = 0;    // for highlightDifferent
    int halfRange = 65536;  // positions on either side of the middle

    // --- Dragging. A relative drag is accelerated; a direct one is proportional and leaves the cursor alone ----------
    bool noDrag = false;
    float speed = 1;              // of a relative drag
    bool normaliseSpeed = true;   // scales that by 65536 / halfRange, and makes a direct drag over 1000 units fine
    bool normaliseUpOnly = true;  // but never down
    bool alwaysDirect = false;
    bool relativeDirect = false;  // with alwaysDirect: accelerated all the same, as a finger's drag is
    DirectScale directScale = DirectScale::Width;
    int releaseHistory = 0;  // against slips at the release: five for every 10 ms that are looked back; 0: off

    // --- Reports and look --------------------------------------------------------------------------------------------
    bool reportRelease = false;
    uint32_t holdTimeMs = 300;
    bool valueToolTip = false;  // while it is held, for a finger hides the text
    bool fillFlag = false;      // the filled part has the latched look
};

// The value of CN_VALUETEXT.
enum AdjustBarEvent : intptr_t { kAdjustBarRefresh = 115, kAdjustBarPress = 116 };

// The value of CN_CLICKED.
enum AdjustBarPressFlag : intptr_t { kLongPress = 1, kMovedPress = 2, kDoublePress = 4 };

// The data of CN_VALUETEXT. For a press only `value` and `bar` are set.
struct CAdjustBarValueInfo {
    bool changed = false;  // by the user
    bool final = false;    // the bar was let go
    float value = 0;
    const CStringAbbr* formats = nullptr;
    CStringAbbr text;  // about to be shown; the owner may replace it
    CProgressAdjustBar* bar = nullptr;
};

}  // namespace nfgui
