#pragma once

#include <string>
#include <vector>

#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/frames/MainWindowGL.h"
#include "nfguilib/knob/NfMenuBrennFP.h"
#include "nfguilib/text/TypeFace.h"
#include "selvane/UpdaterMenuItem.h"

namespace selvane {

// Asks the operator one thing for an update's script, which reads the answer from the exit code.
//
//     Selvane [file=MENU.ini] [save_state=FILE] [ewf_pending=1]
//     Selvane messagebox title=... message=... [type=MB_YESNO|MB_OKCANCEL] [icon=MB_ICONEXCLAMATION] [auto=SECONDS]
//
// Both take PosX, PosY, SizeX and SizeY, and brenn_fp for the knob of a front panel.
class CUpdaterMenuWindow final : public nfgui::CMainWindowGL, private nfgui::CNfMenuBrennFP_Callback {
public:
    explicit CUpdaterMenuWindow(const std::string& options);
    ~CUpdaterMenuWindow() override { Destroy(); }  // its buttons use the typeface

    int Run();  // gives the exit code

    bool OnWindowMessage(const nfgui::WindowMessage& message) override;
    bool OnControlNotify(nfgui::CControlNotify& notify) override { return OnInboundMessage(notify); }

private:
    const nfgui::CTypeFace* GetLargeFace() const;
    int RunMenu();
    int RunMessageBox();
    nfgui::CGlMessageBoxParams MakeBox(const std::string& text, const std::string& caption, unsigned flags,
                                       bool mayFillWindow) const;

    void Layout(const nfgui::Rect& area, bool first) override;
    void AddButtons();
    nfgui::CPageLayoutItem& GetButton(int index) const { return *GetItemByIndex(index + 1); }  // behind the panel
    bool OnItemNotify(const nfgui::CPageLayoutItemNotify& from) override;
    nfgui::Point GetParkingPlace() const { return rect_.Origin() + nfgui::Point{5, 5}; }

    bool IsUnavailable(const CUpdaterMenuItem& item) const { return item.noReturn && isRestartPending_; }
    void MoveSelection(int step);
    void Choose(int index);
    void ExplainGrey(int index);
    bool Confirm(const CUpdaterMenuItem& item);

    void OnKnobLeft() override { box_.EndWithButton(0); }
    void OnKnobRight() override;
    void OnKnobRightReleased() override { isRightHeld_ = false; }
    void OnKnobUp() override { MoveSelection(-1); }
    void OnKnobDown() override { MoveSelection(1); }
    void OnKnobPress() override {}
    void OnKnobTurn(int /*steps*/, bool /*geared*/) override {}
    nfgui::MenuWheelMode GetWheelMode() override { return nfgui::MenuWheelMode::EveryDetent; }
    int GetRepeatInterval() override { return 3; }

    const std::string options_;
    const nfgui::Rect rect_;
    const bool isFrontPanel_, isRestartPending_;
    const std::string statePath_;
    const platform::Cursor cursor_;
    nfgui::CTypeFace largeFace_;
    std::vector<CUpdaterMenuItem> items_;
    int selected_ = 0;
    bool isRightHeld_ = false, isRightKeyDown_ = false;  // of the knob; of the keyboard
    nfgui::CGlMessageBox box_;
    nfgui::CNfMenuBrennFP knob_;
};

}  // namespace selvane
