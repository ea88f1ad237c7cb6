#pragma once

#include <optional>
#include <string>
#include <vector>

#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

class CSkinBase;

// The part of the tooltip's box that lies at the point.
enum class ToolTipAnchor {
    TopLeft = 0,
    TopRight = 1,
    Right = 2,
    BottomLeft = 3,
    BottomRight = 4,
    Bottom = 5,
    FarBelow = 6,  // centred, a whole box height under the point
    Left = 7,
};

struct CToolTipParams {
    std::string text;  // may have line feeds
    Point position;    // on the screen
    ToolTipAnchor anchor = ToolTipAnchor::TopLeft;
    std::optional<Rect> bounds;  // the box is kept inside, and a text that is wider is wrapped
    const CSkinBase* skin = nullptr;
    const CTypeFace* typeFace = nullptr;
    std::vector<const CTypeFace*> fallbackFaces;  // tried in order when the box does not fit the bounds
    HorizontalAlign hAlign = HorizontalAlign::Left;
    VerticalAlign vAlign = VerticalAlign::Top;
    uint32_t displayTimeMs = 10000;
    bool closeOnMove = true;  // or on a click
};

}  // namespace nfgui
