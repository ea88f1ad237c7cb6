#pragma once

#include "nfguilib/graphics/Drawing.h"

// How the main window divides its client area. Arithmetic only; sizes are pixels.
//
//     | header                          | memory strip | battery |
//     | displays                                                 |
//     | upper menu: instances and cores          | display grip  |
//     | lower menu: pages                        | menu grip     |
//     | page                                                     |
namespace nfgui {

// How much room the page has.
enum class LayoutDensity { NoPage = -1, Normal = 0, Small = 2 };

// How a narrow, upright window makes room in its header.
struct CompactHeader {
    bool twoRows = false;
    bool narrow = false;  // memory buttons and priority selectors are closer together

    bool operator==(const CompactHeader&) const = default;
};

// For a window whose header may be made compact at all: not a front panel, and two or more priority selectors.
CompactHeader ChooseCompactHeader(Size window, bool hasBattery);

struct RegionSpacing {
    int border = 0;  // inside the window's frame
    int gap = 0;     // between regions
};

// `fingerRoom` keeps controls away from the bezel of a touch screen.
RegionSpacing ChooseSpacing(Size window, bool displaysOnly, bool fingerRoom);

struct RegionRequest {
    Rect area;
    int gap = 0;
    float scale = 1;  // of widths, for pixels that are not square
    CompactHeader compact;
    int memoryCount = 0;
    int batteryWidth = 0;  // of its picture; 0: none
    bool locked = false;
    bool tabbed = true;
    int displayHeight = 0;  // where the two splits stand
    int menuHeight = 0;
    int instanceCount = 0;  // the most entries that the three selectors ever have
    int coreCount = 0;
    int pageCount = 0;
};

struct WindowRegions {
    Rect header, secondHeaderRow, memoryStrip, battery;
    Rect displays;
    Rect menu;  // in tree navigation the path bar; else the two below
    Rect upperMenu, lowerMenu;
    Rect displayGrip, menuGrip;
    Rect page;
    int gap = 0;
    bool displaysEnabled = false;
    LayoutDensity density = LayoutDensity::Normal;
};

LayoutDensity GetLayoutDensity(Size page);
WindowRegions LayoutRegions(const RegionRequest& request);

}  // namespace nfgui
