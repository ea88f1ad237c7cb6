#pragma once

#include <memory>

#include "nfguilib/controls/menus/PopupMenu.h"

namespace nfgui {

class CUiControlBase;
struct WindowParts;

// The main window's menus, and what their commands do.
class CWindowMenus : private CWindowMessageCallback {
public:
    enum Command : int {
        kShowPages = 508,
        kDisplaysOnly = 509,
        kTreeNavigation = 510,
        kTabbedNavigation = 511,
        kLockFrontPanel = 512,
        kLockPosition = 513,
        kReinitDisplay = 514,
        kSmallFonts = 515,  // and the three larger ones
        kNewWindow = 519,
        kFirstDisplayCommand = 0x70000000,
        kFirstPriorityCommand = 0x71000000,
    };

    explicit CWindowMenus(WindowParts& parts) : parts_(parts) {}

    void ShowHeaderMenu(CUiControlBase& button);
    void ShowPrioritySelectorMenu(CUiControlBase& button, int selector);
    void Execute(int command);

private:
    void Clear();
    CDropListItem& Add(const char* titles, int command, SkinPicture mark = SkinPicture::None);
    void BeginGroup() { isSeparatorDue_ = GetEntries().GetCount() > 0; }
    void AddInformation();
    void AddHeaderEntries();
    void AddFontSizes();
    void AddPlacement();
    void AddRestore();
    void AddMaximise(const char* title, int command);
    void AddClose();
    void Open(CUiControlBase& button, Point onScreen, int width);
    CDropListItemList& GetEntries() { return popup_->GetEntries(); }

    bool ExecuteWindowCommand(int command);
    bool OnControlNotify(CControlNotify& notify) override;

    WindowParts& parts_;
    const std::unique_ptr<CPopupMenu> popup_ = std::make_unique<CPopupMenu>();
    bool isSeparatorDue_ = false;
};

}  // namespace nfgui
