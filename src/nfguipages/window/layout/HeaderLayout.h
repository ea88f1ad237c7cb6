#pragma once

#include <vector>

#include "nfguipages/window/layout/RegionLayout.h"

// What stands where in the main window's header. Arithmetic only; what has no room gets an empty rectangle.
//
//     | status logo | product | priority selectors ... | menu | help |
namespace nfgui {

struct HeaderRequest {
    Rect header, secondRow;
    int gap = 0;
    float scale = 1;  // of widths
    CompactHeader compact;
    bool statusLogo = false;
    bool help = false;
    int productWidth = 0;       // of its logo or name; 0: the title bar names it
    bool productFirst = false;  // it goes before the selectors where room is short
    bool frontPanel = false;
    bool realScreen = true;  // no simulated touch screen
    int selectorCount = 0;
};

struct HeaderPlaces {
    Rect statusLogo, product, menu, help;
    std::vector<Rect> selectors;  // of those that fit
};

HeaderPlaces LayoutHeader(const HeaderRequest& request);

// Which of the nine battery pictures shows that state. A battery that is nearly flat blinks.
int ChooseBatteryPicture(int percent, bool charging, uint32_t nowMs);

}  // namespace nfgui
