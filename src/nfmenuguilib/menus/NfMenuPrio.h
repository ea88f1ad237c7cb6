#pragma once

#include "nfmenuguilib/menus/NfMenuHost.h"
#include "nfmenuguilib/tree/NfSubMenu.h"

namespace nfgui {

// "Shortcuts": the parameters that the engine wants at hand everywhere, as far as the current user may have them.
class CNfMenuPrio : public CNfSubMenu {
public:
    explicit CNfMenuPrio(CNfMenuHost& host);
};

CNfMenuLocation LocationOf(const CNfParameter& parameter);

}  // namespace nfgui
