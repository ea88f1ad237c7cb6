#pragma once

#include <optional>

#include "nfguilib/frames/MainWindowGL.h"

namespace nfgui {

// What the toolkit's own dialogs share. They stand above their owner, in its skin, and go with it; Tab moves the focus
// through their items in the order of adding; and however the window ends, its items are deleted and its owner is free.
class CDialogWindow : public CMainWindowGL {
public:
    ~CDialogWindow() override { CDialogWindow::Destroy(); }

    static void CancelAll();  // every dialog and menu that is open, as Escape would

    void Destroy() override;
    bool OnWindowMessage(const WindowMessage& message) override;
    bool OnControlNotify(CControlNotify& notify) override;

protected:
    // A record for a dialog that is centred on its owner, or without one on the cursor's monitor.
    static CMainWindowParams MakeParamsOver(CPhysicalWindow* owner);

    // Keeps the mouse from that window, if any, until this one ends. False, with a log line, when the desktop refuses.
    bool CreateBlocking(CPhysicalWindow* owner, const CMainWindowParams& params);
    // Serves all windows until this one has ended, or the program does. Escape counts in any of them.
    void RunUntilClosed();

    CPageLayoutItem& AddButton(const std::string& name, const std::string& caption, int tag = 0);

    virtual void OnEscape() { GetPhysicalWindow().PostDestroy(); }

    Size leastSize_;  // to which the user may size it

private:
    void OnKey(int key);

    std::optional<CMouseBlock> ownerBlock_;
    bool isModal_ = false;
};

}  // namespace nfgui
