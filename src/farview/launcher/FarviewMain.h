#pragma once

#include <memory>
#include <optional>

#include "farview/launcher/ConnectionForm.h"
#include "farview/launcher/ConnectionStore.h"
#include "farview/launcher/FarviewConnect.h"
#include "farview/launcher/HeaderMenu.h"
#include "farview/launcher/LauncherLayout.h"
#include "farview/launcher/LauncherSession.h"
#include "farview/launcher/SavedList.h"

namespace farview {

int RunLauncher(const Program& program);  // until its window is closed; returns the program's exit code

// The launcher's window: the saved connections with their fields and buttons or, while a connection is being made,
// what the link says. It hides for as long as a connection has windows of its own.
class CFarviewMain : public nfgui::CMainWindowGL, private CLauncherSession::Owner {
public:
    explicit CFarviewMain(const Program& program);
    ~CFarviewMain() override;

    [[nodiscard]] bool Create();
    void Destroy() override;  // saves

    bool OnWindowMessage(const nfgui::WindowMessage& message) override;
    bool OnControlNotify(nfgui::CControlNotify& notify) override { return OnInboundMessage(notify); }

private:
    nfgui::CPageLayoutItem& Get(Item item) const { return ItemOf(*this, item); }
    const ControlMode& GetMode() const { return GetControlMode(controlMode_); }

    // Looks.
    CLauncherLayout MakeLayout();
    void PaintBackground() override;
    void Layout(const nfgui::Rect& area, bool first) override;
    void ApplyControlMode(int mode);
    void FollowFocus();
    void GiveFocusTo(Item item);
    void FocusStart();
    void ShowSizeWhileDragged(const nfgui::WindowMessage& message);

    // The operator.
    bool OnItemNotify(const nfgui::CPageLayoutItemNotify& from) override;
    void OnClick(Item item);
    void OnKey(int key);
    void OnTab();
    void OnTimer(int timer);
    void DeleteSelected();
    bool CheckControlMode();

    // Connecting.
    void Connect(const CConnectionItem& item);
    void SetConnecting(bool isConnecting);
    void UpdateStatusText();
    void OnConnected();
    void OnSessionShown() override;
    void OnSessionEnded(const CStringAbbr& productTitle, bool wantsReconnect) override;

    // Saving.
    void NoteNeedsSave();
    void Save();
    void ReloadSettings();

    const Program& program_;
    const nfgui::CBitmapDC logo_;
    CConnectionStore store_;
    CConnectionForm form_{*this};
    CSavedList list_;
    CHeaderMenu headerMenu_{*this};
    nfgui::Cursor cursor_;
    int controlMode_ = -1;
    int blinksLeft_ = 0;

    bool isConnecting_ = false;
    CConnectionItem target_;  // of the last attempt
    std::string statusEnding_;
    CFarviewConnect connector_;
    std::unique_ptr<CLauncherSession> session_;
};

}  // namespace farview
