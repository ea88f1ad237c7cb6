#include "farview/launcher/HeaderMenu.h"

namespace farview {
namespace {

using namespace nfgui;

constexpr int kCommandLockPosition = 513;
constexpr int kWidth = 225, kRowHeight = 40;  // at 96 dpi

}  // namespace

void CHeaderMenu::Show(CVirtualWindow& button, PointerType device, const Cursor& cursor, bool wantsTitleBar) {
    wantsTitleBar_ = wantsTitleBar;
    popup_.Close();
    FillEntries();
    const Rect place = button.GetScreenRect();
    popup_.Open({.manager = &window_.GetManager(),
                 .target = this,
                 .position = {place.x - 1, place.Bottom()},
                 .width = CDPI::Scaled(kWidth),
                 .rowHeight = CDPI::Scaled(kRowHeight),
                 .control = &button,
                 .device = device,
                 .cursor = cursor});
}

void CHeaderMenu::FillEntries() {
    const CPhysicalWindow& physical = window_.GetPhysicalWindow();
    CDropListItemList& entries = popup_.GetEntries();
    entries.DeleteAllItems();
    if (!physical.IsPositionLocked() && physical.IsNormal()) {
        entries.AddItem("Lock Position", kCommandLockPosition);
        entries.AddItem("Maximize", kCommandMaximise);
        entries.AddItem("Fullscreen", kCommandFullScreen);
    } else if (!physical.IsPositionLocked() && physical.GetDockEdge() == ScreenEdge::None) {
        entries.AddItem("Restore", kCommandRestore);
    }
    entries.AddSeparator();
    entries.AddItem("Exit", kCommandClose);
}

// When the menu has closed.
bool CHeaderMenu::OnControlNotify(CControlNotify& notify) {
    const CDropListItem* const entry = notify.data.As<CDropListItem>();
    if (notify.kind != CN_SELECTED || !entry) return false;
    window_.GetPhysicalWindow().PostTask([this, command = entry->value] { Run(command); });
    return true;
}

void CHeaderMenu::Run(int command) {
    CPhysicalWindow& physical = window_.GetPhysicalWindow();
    if (command == kCommandLockPosition) {
        physical.SetPositionLocked(!physical.IsPositionLocked());
        window_.Redraw();
    } else if (command == kCommandRestore) {
        if (wantsTitleBar_) window_.ShowTitleBar(true);
        physical.Restore();
    } else if (command == kCommandFullScreen) {
        window_.ShowTitleBar(false);
        physical.Maximize(MaximiseMode::WholeMonitor);
    } else {
        physical.PostSystemCommand(command == kCommandMaximise ? SystemCommand::Maximise : SystemCommand::Close);
    }
}

}  // namespace farview
