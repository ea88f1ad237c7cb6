#pragma once

#include <functional>
#include <optional>

#include "desktop/MonitorPower.h"
#include "nfguipages/base/GuiWatch.h"
#include "platform/threads/Clock.h"

namespace nfgui {

// All that it points at outlives the object.
struct CVoDivMonitorPowerParams {
    CNfParameter* idleTime = nullptr;                                       // seconds; 0 keeps the screen on
    CNfParameter* mute = nullptr;                                           // where the engine switches the screen
    CNfParameter* wake = nullptr;                                           // a command that counts as activity
    std::function<bool(bool on)> switchScreen = platform::SetMonitorPower;  // without `mute`
    std::function<void(bool on)> onMonitorPower;                            // after each switch; may be empty
};

// Switches a front panel's screen off when nobody has worked it for a while, and on again. GUI thread.
class CVoDivMonitorPower {
public:
    explicit CVoDivMonitorPower(CVoDivMonitorPowerParams params);

    void Activity() { lastActivity_ = platform::TickCount(); }
    void Check();  // twice a second; only this switches

    bool IsMuted() const { return isOn_ == false; }
    bool IsScreenOff() const { return isScreenOff_; }  // some cannot be switched, and stay lit
    // The screen is dark, or may still be: the operator cannot have seen what he touches.
    bool WokeRecently() const;

private:
    void Switch(bool on);

    const CVoDivMonitorPowerParams params_;
    platform::TickMs lastActivity_ = platform::TickCount();
    std::optional<platform::TickMs> lastIdle_;  // the latest check that found the panel idle
    std::optional<bool> isOn_;
    bool isScreenOff_ = false;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
