#pragma once

#include "nfguilib/controls/menus/PopupMenu.h"

namespace nfgui {

// A window's own system menu. The window carries out what is chosen.
class CWindowMenu : public CWindowMessageCallback {
public:
    void Show(CVirtualWindowManager& manager, Point onScreen);  // for the manager's window

    bool OnControlNotify(CControlNotify& notify) override;

private:
    void FillEntries(const CPhysicalWindow& window);

    Watched<CPhysicalWindow> window_;
    CPopupMenu popup_;
};

}  // namespace nfgui
