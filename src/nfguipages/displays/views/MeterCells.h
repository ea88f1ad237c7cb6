#pragma once

#include <vector>

#include "newframeworklib/vis/meters/NfMeterData.h"
#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// A rectangle of a meter display with the meters that stand in it.
struct MeterCell {
    Rect rect;
    bool horizontal = false;
    bool hasLabels = true;
    bool hasScale = true;
    std::vector<const CNfMeterSource*> sources;
};

// Shares the area among the meters that are shown. Cells of the grid without a meter take no room. There is always one
// cell at least; without a grid it holds them all.
std::vector<MeterCell> ArrangeMeterCells(const CNfMeterData& data, const CNfMeterLayoutGrid* grid, const Rect& area);

}  // namespace nfgui
