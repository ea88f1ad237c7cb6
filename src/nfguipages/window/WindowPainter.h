#pragma once

#include "nfguilib/graphics/Drawing.h"

// Brings what the main window shows into line with the state of its parts.
namespace nfgui {

struct WindowParts;

// A new layout has two halves, since controls take their background from the window's ground.
void LayoutWindowRegions(WindowParts& parts, const Rect& client);  // and draws the page's panel into the ground
void PlaceWindowParts(WindowParts& parts);                         // presents nothing

// Within the present layout; both present what they draw.
void UpdateSelectors(WindowParts& parts);
void UpdateNavigation(WindowParts& parts);  // and opens the page that it names

}  // namespace nfgui
