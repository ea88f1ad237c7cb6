#pragma once

#include "nfguilib/controls/menus/DropListMenu.h"

namespace nfgui {

struct CPopupMenuParams {
    CVirtualWindowManager* manager = nullptr;
    CWindowMessageCallback* target = nullptr;
    Point position;  // on the screen
    int width = 0;
    int rowHeight = 0;  // also the text's size
    int rows = 20;
    intptr_t reportValue = 0;

    CVirtualWindow* control = nullptr;  // whose press the menu takes over
    PointerType device = PointerType::Mouse;

    bool activate = false;
    bool closeOnOutsideClick = false;
    WindowId parentHandle = 0;
    unsigned placementFlags = kPlaceOnMonitor | kPlaceOnCornerMonitor;
    int scrollBarWidth = 0;  // 0: automatic
    Element frameElement = Element::Default;
    Cursor cursor;
    bool currentAtTop = false;
};

// A context menu: fill its entries, then open it. The target gets what CDropListMenu reports, from this sender.
class CPopupMenu : public CWindowMessageCallback {
public:
    CDropListItemList& GetEntries() { return entries_; }
    void Open(const CPopupMenuParams& params);
    void Close() { menu_.Close(); }
    bool IsOpen() const { return menu_.IsOpen(); }
    CDropListMenu& GetMenu() { return menu_; }

    bool OnControlNotify(CControlNotify& notify) override;

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    void Hide();

private:
    CDropListItemList entries_;
    Watched<CWindowMessageCallback> target_;
    CDropListMenu menu_;
};

}  // namespace nfgui
