#include "nfguilib/dialogs/DialogWindow.h"

#include <algorithm>
#include <vector>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/input/OpenMenu.h"

namespace nfgui {
namespace {

constexpr Size kLargestSize = {2560, 2048};

std::vector<CDialogWindow*> openDialogs;  // of the GUI thread

// While Space holds a button down, Escape only lets go of that; an open menu takes it too.
bool IsEscape(int key) {
    return key == kKeyEscape && !IsKeyDown(kKeySpace) && !CPhysicalWindow::IsMenuOpen();
}

}  // namespace

CMainWindowParams CDialogWindow::MakeParamsOver(CPhysicalWindow* owner) {
    CMainWindowParams params;
    params.maximisable = params.minimisable = params.taskbarButton = false;
    params.activateOnShow = true;
    params.placementFlags = kPlaceOnMonitor | kPlaceInWorkArea;
    if (owner && owner->IsCreated()) {
        params.parentHandle = owner->GetHwnd();
        params.centreRect = owner->GetWindowRect();
        params.skin = owner->GetParams().skin;
    } else {
        params.centreOnCursorMonitor = true;
    }
    return params;
}

bool CDialogWindow::CreateBlocking(CPhysicalWindow* owner, const CMainWindowParams& params) {
    if (owner) ownerBlock_.emplace(*owner);
    openDialogs.push_back(this);
    if (Create(params) != 0) return true;
    DebugPrintf("The dialog \"%s\" could not be opened\n", params.title.Get(0).c_str());
    Destroy();
    return false;
}

void CDialogWindow::RunUntilClosed() {
    const Watched self(this);
    isModal_ = true;
    RunModalLoop([&] { return !self || !IsCreated(); },
                 [&](const KeyRecord& key) {
                     if (self && IsEscape(key.key)) OnEscape();
                 });
    if (!self) return;
    isModal_ = false;
    Destroy();
}

CPageLayoutItem& CDialogWindow::AddButton(const std::string& name, const std::string& caption, int tag) {
    CPageLayoutItem& button = *AddItem(ItemKind::PushButton, tag, name);
    button.SetText(caption);
    button.GetPushButtonParams()->focusRing = true;
    return button;
}

// The latest first, since it may have come from one below it.
void CDialogWindow::CancelAll() {
    OpenMenu::Close();
    const std::vector<CDialogWindow*> all(openDialogs.rbegin(), openDialogs.rend());
    for (CDialogWindow* const dialog : all) {
        if (std::ranges::count(openDialogs, dialog) > 0) dialog->OnEscape();
    }
}

void CDialogWindow::Destroy() {
    std::erase(openDialogs, this);
    ownerBlock_.reset();
    CMainWindowGL::Destroy();
    DeleteAllItems();
}

bool CDialogWindow::OnWindowMessage(const WindowMessage& message) {
    const Watched self(this);
    if (Rect* const rect = message.data.As<Rect>(); rect && message.code == GM_SIZING) {
        CGuiUtil::LimitSizingRect(*rect, static_cast<SizingBorder>(message.value), leastSize_, kLargestSize);
    } else if (message.code == GM_DESTROY) {
        Destroy();
    } else if (message.code == GM_KEYDOWN) {
        OnKey(static_cast<int>(message.value));
    }
    return self && CMainWindowGL::OnWindowMessage(message);
}

// An edit box keeps the keys from the window, and reports these.
bool CDialogWindow::OnControlNotify(CControlNotify& notify) {
    if (notify.kind != CN_EDITKEY || notify.value == kKeyReturn) return OnInboundMessage(notify);
    OnKey(static_cast<int>(notify.value));
    return true;
}

void CDialogWindow::OnKey(int key) {
    if (key == kKeyTab) {
        MoveFocus(GetModifierKeys() & kShiftBit ? -1 : 1);
    } else if (!isModal_ && IsEscape(key)) {
        OnEscape();
    }
}

}  // namespace nfgui
