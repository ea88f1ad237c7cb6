#pragma once

#include "nfguilib/controls/menus/DropListItem.h"

namespace nfgui {

class CTypeFace;
class CVirtualWindowManager;

// A row of an open menu. It keeps no entry, since the owner may replace those at any time.
struct CDropListMenuItem {
    struct Look {
        const CTypeFace* typeFace = nullptr;
        bool hasIconColumn = false;
        bool isCurrent = false;
        bool isDifferent = false;  // from the reference
    };

    // Over the manager's ground, and onto the screen. Without an entry the row is empty.
    void Draw(CVirtualWindowManager& manager, const CDropListItem* entry, const Look& look) const;

    Rect rect;
};

}  // namespace nfgui
