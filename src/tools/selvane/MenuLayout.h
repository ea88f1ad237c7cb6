#pragma once

#include <vector>

#include "platform/graphics/Geometry.h"

namespace selvane {

struct MenuLayout {
    platform::Rect panel;                 // in the window
    std::vector<platform::Rect> buttons;  // in the panel
};

// No row of buttons is higher than about a fifth of the panel. Tight is for the monochrome skin.
MenuLayout ArrangeMenu(platform::Size window, int titleBarHeight, int itemCount, bool isTight);

}  // namespace selvane
