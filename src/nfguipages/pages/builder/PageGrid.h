#pragma once

#include <span>
#include <vector>

#include "nfguipages/base/VoDivPageSettings.h"

namespace nfgui {

struct GridEntry {
    bool isHeading = false;
    bool isSlider = false;
    bool columnBreak = false;
    bool sectionBreak = false;

    bool IsBreak() const { return columnBreak || sectionBreak; }
};

struct GridRules {
    int margin = 0;
    bool headed = false;  // the top of a column belongs to a heading
    bool limitsCellSize = true;
    bool checksLeftEdge = true;
};

// A rectangle for each entry of a page, all of one size. The entries run down the columns, and a group stays in one
// column, with an empty cell between it and the group above. Where the groups are too long for that they run along the
// rows, and where nothing helps the entries just fill the grid. An area without room gives empty rectangles.
std::vector<Rect> LayOutPageGrid(std::span<const GridEntry> entries, const Rect& area,
                                 const CVoDivPageSettings& settings, const GridRules& rules);

}  // namespace nfgui
