#pragma once

#include <functional>
#include <string_view>

#include "nfguilib/knob/NfMenuBrennFP.h"
#include "nfguipages/services/power/VoDivMonitorPower.h"

namespace nfgui {

class CPhysicalWindow;

// What only a real front panel has: the knob, a screen that goes dark when nobody works it, and a pointer that has to
// be kept out of the way, because the knob's pushes are its clicks.
class CFrontPanel {
public:
    // Of the options, "no_mouse" leaves the pointer alone.
    CFrontPanel(CPhysicalWindow& window, CNfObjectServer& engine, std::string_view options,
                CNfMenuBrennFP_Callback& menu, std::function<void(bool on)> onMonitorPower);
    ~CFrontPanel();

    void Tick();  // twice a second
    void OnInput() { monitorPower_.Activity(); }
    bool IsDark() const { return monitorPower_.IsMuted(); }
    bool IsScreenOff() const { return monitorPower_.IsScreenOff(); }
    bool CanBeSeen() const { return !monitorPower_.WokeRecently(); }

private:
    void ParkPointer();

    CPhysicalWindow& window_;
    const bool parksPointer_;
    bool isPointerInCorner_ = false;
    CVoDivMonitorPower monitorPower_;
    CNfMenuBrennFP knob_;
};

}  // namespace nfgui
