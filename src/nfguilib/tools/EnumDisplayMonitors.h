#pragma once

#include <optional>
#include <vector>

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// Lists the monitors, the primary one first, for a window that is to open on the one with a given number.
class CEnumDisplayMonitors {
public:
    // Those that meet the clip rectangle, if there is one, up to that index. False when there is none.
    bool Enumerate(std::optional<Rect> clip, int lastIndex);

    std::vector<Rect> monitors;
};

}  // namespace nfgui
