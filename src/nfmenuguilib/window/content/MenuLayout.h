#pragma once

#include "nfguilib/skins/SkinIds.h"
#include "platform/graphics/Geometry.h"

// Where things stand in the menu window. Nothing here needs a window.
namespace nfgui {

using platform::Insets;
using platform::Rect;
using platform::Size;

Element ChooseMenuFrame(int windowHeight);  // a window too low for a title bar gets the bare one

// The ranges of the two settings that shape the menu.
int GetWidestMenuPercent(int windowWidth);
int GetMostMenuLines(int heightBelowTitle, bool isMono);

struct MenuLayoutRequest {
    Size window;
    int titleHeight = 0;
    int barHeight = 0;  // of what is drawn below the title
    Element frame = Element::Default;
    bool isMono = false;
    bool isFullScreen = false;
    int menuPercent = 100;  // 100: no displays
    int lineCount = 0;
    bool hasLogo = false;
    float scale = 1;  // of widths, where pixels are not square
};

// What is not shown is empty.
struct MenuLayout {
    Rect menuArea;
    Rect list;  // these two lie in the menu area
    Rect scrollBar;
    int lineCount = 0;
    Rect displays;
    int gap = 0;
    Rect logo;
};

MenuLayout LayOutMenuWindow(const MenuLayoutRequest& request);

}  // namespace nfgui
