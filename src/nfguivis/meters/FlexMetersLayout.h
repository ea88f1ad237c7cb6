#pragma once

#include <memory>
#include <span>
#include <vector>

#include "nfguivis/meters/FlexMetersSettings.h"
#include "nfguivis/meters/objects/FlexMetersObject.h"

namespace nfgui {

// In the meter's own coordinates.
struct FlexMetersLayout {
    std::vector<Rect> groupFrames;
    Rect labelBand;
    bool areScalesDropped = false;
};

// Gives each object its place and visibility.
FlexMetersLayout LayOutFlexObjects(std::span<const std::unique_ptr<CFlexMeters_Object>> objects,
                                   CFlexMetersSettings settings);

}  // namespace nfgui
