#pragma once

#include <array>
#include <string_view>

#include "desktop/MouseHook.h"
#include "nfcommonlib/system/programs/DllAccess.h"
#include "nfcommonlib/timers/GuiTimer.h"
#include "nfcommonlib/timers/NfMenuBrennFP_Button.h"
#include "nfguilib/knob/NfMenuBrennFP_Callback.h"
#include "nfguilib/knob/WheelRun.h"

namespace nfgui {

// The knob of an appliance's front panel, which reaches the computer as a mouse: its pushes are the buttons, turning it
// is the wheel. It is heard whichever window has the focus. Windows get the same clicks, so the owner parks the pointer
// where they do no harm.
//
// It also drives the panel's lamp, if the machine has the port library "mmp.dll". For the GUI thread, inside a GUI
// session, and one at a time. The callback may stop it, but not delete it.
class CNfMenuBrennFP : private CGuiTimer_Handler, private CNfMenuBrennFP_Button {
public:
    // Takes "clicky_wheel" (every detent is a step), "spin_message" (the knob can be pressed) and "lpt_io_port".
    explicit CNfMenuBrennFP(std::string_view options, const char* portLibrary = "mmp.dll");
    ~CNfMenuBrennFP() override { Stop(); }

    void Start(CNfMenuBrennFP_Callback& callback);
    void Stop();

private:
    struct Button {
        Record record;
        bool isDown = false;
        bool wasPushed = false;  // since the last tick, so that a push between two of them counts
    };

    void OnMouse(const platform::HookedMouseEvent& event);
    void OnWheel(int steps);
    void OnGuiTimer(CGuiTimer* timer) override;
    void ShowIndicator();
    int GetRepeatInterval() override { return callback_->GetRepeatInterval(); }

    const bool isWheelClicky_;
    const bool canBePressed_;
    const int32_t portAddress_;
    const char* const portLibraryName_;

    CNfMenuBrennFP_Callback* callback_ = nullptr;  // while it is started
    CGuiTimer timer_;
    std::array<Button, 5> buttons_;  // by HookedButton
    CWheelRun wheelRun_;
    CDllAccess portLibrary_;
    bool isPortOpen_ = false;
};

}  // namespace nfgui
