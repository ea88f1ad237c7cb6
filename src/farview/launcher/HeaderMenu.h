#pragma once

#include <functional>

#include "nfguilib/controls/menus/PopupMenu.h"
#include "nfguilib/frames/MainWindowGL.h"

namespace farview {

// The window commands of a launcher that has no title bar.
class CHeaderMenu : private nfgui::CWindowMessageCallback {
public:
    explicit CHeaderMenu(nfgui::CMainWindowGL& window) : window_(window) {}

    // Below the button, whose press it takes over. `wantsTitleBar` is for after "Restore".
    void Show(nfgui::CVirtualWindow& button, nfgui::PointerType device, const nfgui::Cursor& cursor,
              bool wantsTitleBar);

private:
    void FillEntries();
    bool OnControlNotify(nfgui::CControlNotify& notify) override;
    void Run(int command);

    nfgui::CMainWindowGL& window_;
    nfgui::CPopupMenu popup_;
    bool wantsTitleBar_ = false;
};

}  // namespace farview
