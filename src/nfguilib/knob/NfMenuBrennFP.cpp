#include "nfguilib/knob/NfMenuBrennFP.h"

#include <utility>

#include "desktop/Desktop.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"

namespace nfgui {
namespace {

using Callback = CNfMenuBrennFP_Callback;
using platform::HookedButton;

constexpr int kTickMs = 30;
constexpr int kRepeatDelayTicks = 8;
constexpr int32_t kLampBit = 4;
constexpr int32_t kControlRegister = 2;  // of a parallel port, from its address

struct Push {
    HookedButton button;
    void (Callback::*onPush)();
    void (Callback::*onRelease)();
};

// Of several in one tick, the last one here counts.
constexpr Push kPushes[] = {
    {HookedButton::Middle, &Callback::OnKnobUp, &Callback::OnKnobUpReleased},
    {HookedButton::Right, &Callback::OnKnobDown, &Callback::OnKnobDownReleased},
    {HookedButton::Extra1, &Callback::OnKnobRight, &Callback::OnKnobRightReleased},
    {HookedButton::Left, &Callback::OnKnobLeft, &Callback::OnKnobLeftReleased},
    {HookedButton::Extra2, &Callback::OnKnobPress, &Callback::OnKnobPressReleased},
};

}  // namespace

CNfMenuBrennFP::CNfMenuBrennFP(std::string_view options, const char* portLibrary)
    : isWheelClicky_(HasOption(options, "clicky_wheel")),
      canBePressed_(HasOption(options, "spin_message")),
      portAddress_(GetOptionHex(options, "lpt_io_port", 0x378)),
      portLibraryName_(portLibrary) {
    timer_.SetHandler(this);
}

void CNfMenuBrennFP::Start(Callback& callback) {
    callback_ = &callback;
    // A button that is down now stays unheard, since only its release will come.
    buttons_.fill({.record = {.repeatDelay = kRepeatDelayTicks, .armed = true}});
    wheelRun_.End();
    timer_.Start(kTickMs);
    if (!Desktop().SetMouseHook([this](const platform::HookedMouseEvent& event) { OnMouse(event); })) {
        DebugPrintf("The front panel's knob cannot be read: the X server lacks XInput 2.2.\n");
    }
    portLibrary_.Load(portLibraryName_);
    isPortOpen_ = false;
}

void CNfMenuBrennFP::Stop() {
    if (!std::exchange(callback_, nullptr)) return;
    Desktop().SetMouseHook(nullptr);
    timer_.Stop();
}

void CNfMenuBrennFP::OnMouse(const platform::HookedMouseEvent& event) {
    using Kind = platform::HookedMouseEvent::Kind;
    if (event.kind == Kind::Wheel) return OnWheel(event.wheelDelta / -platform::kWheelNotch);
    if (event.button == HookedButton::Extra2 && !canBePressed_) return;
    Button& button = buttons_.at(static_cast<size_t>(event.button));
    button.isDown = event.kind == Kind::Down;
    button.wasPushed |= button.isDown;
}

void CNfMenuBrennFP::OnWheel(int steps) {
    if (isWheelClicky_) return callback_->OnKnobTurn(steps, false);
    const MenuWheelMode mode = callback_->GetWheelMode();
    if (mode == MenuWheelMode::EveryDetent) {
        wheelRun_.End();
    } else if (!wheelRun_.AddDetent(steps < 0 ? -1 : 1, mode != MenuWheelMode::Accelerated, platform::TickCount())) {
        return;
    }
    callback_->OnKnobTurn(steps, true);
}

void CNfMenuBrennFP::OnGuiTimer(CGuiTimer* /*timer*/) {
    const Push* counted = nullptr;
    for (const Push& push : kPushes) {
        Button& button = buttons_.at(static_cast<size_t>(push.button));
        const bool isNewPush = std::exchange(button.wasPushed, false);
        if (isNewPush) CheckButton(button.record, false);  // the last push may have ended within this tick too
        if (CheckButton(button.record, isNewPush || button.isDown)) counted = &push;
        if (std::exchange(button.record.released, false)) (callback_->*push.onRelease)();
        if (!callback_) return;
    }
    if (counted) (callback_->*counted->onPush)();
    if (callback_ && portLibrary_.IsLoaded()) ShowIndicator();
}

void CNfMenuBrennFP::ShowIndicator() {
    isPortOpen_ = isPortOpen_ || portLibrary_.Call("MMPOpen") == 0;
    if (!isPortOpen_) return;
    portLibrary_.Call("MMPOutp", portAddress_, callback_->GetIndicatorState() ? kLampBit : 0);
    portLibrary_.Call("MMPOutp", portAddress_ + kControlRegister, 0);
}

}  // namespace nfgui
