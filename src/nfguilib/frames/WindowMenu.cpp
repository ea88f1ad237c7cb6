#include "nfguilib/frames/WindowMenu.h"

#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {
namespace {

// At 96 dpi.
constexpr int kWidth = 100;
constexpr int kRowHeight = 20;

}  // namespace

void CWindowMenu::Show(CVirtualWindowManager& manager, Point onScreen) {
    popup_.Close();
    window_ = manager.GetPhysicalWindow();
    if (!window_) return;
    FillEntries(*window_);
    popup_.Open({.manager = &manager,
                 .target = this,
                 .position = onScreen,
                 .width = CDPI::Scaled(kWidth),
                 .rowHeight = CDPI::Scaled(kRowHeight)});
}

void CWindowMenu::FillEntries(const CPhysicalWindow& window) {
    CDropListItemList& entries = popup_.GetEntries();
    entries.DeleteAllItems();
    const auto add = [&](const char* text, WindowCommand command, bool isPossible) {
        entries.AddItem(text, static_cast<int>(command)).grayed = !isPossible;
    };
    const CPhysicalWindowParams& params = window.GetParams();
    if (params.minimisable || params.maximisable) add("Restore", kCommandRestore, window.IsMinimizedOrMaximized());
    if (params.movable) add("Move", kCommandBringHere, window.CanMove());
    if (params.minimisable) add("Minimize", kCommandMinimise, window.CanMinimize());
    if (params.maximisable) add("Maximize", kCommandMaximise, window.CanMaximize());
    entries.AddSeparator();
    add(window.HasCloseLabelExit() ? "Exit" : "Close", kCommandClose, true);
}

bool CWindowMenu::OnControlNotify(CControlNotify& notify) {
    DebugPrintf("WINDOWMENU INBOUND MESSAGE\n");
    if (window_ && notify.kindCode == ControlKind::PopupMenu && notify.kind == CN_SELECTED) window_->SendNotify(notify);
    return false;
}

}  // namespace nfgui
