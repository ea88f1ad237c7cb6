#pragma once

#include <vector>

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// Shares a length by weight, lifting small shares towards the minimum. The lengths add up to the total at most.
std::vector<int> DistributeLengths(std::vector<int> weights, int total, int minimum);

// Shares one axis of a rectangle among items by their weights. The last one shown takes what rounding has left.
struct CLayout_Proportional {
    std::vector<int> weights;  // below 1 hides the item
    Rect rect;
    int minimumLength = 0;
    int gap = 0;
    bool vertical = false;

    // One for each weight; all zero for a hidden item, and for all when there is not a pixel for each.
    std::vector<Rect> cells;

    void Arrange();
};

}  // namespace nfgui
