#include "nfmenuguilib/window/appliance/FrontPanel.h"

#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/PhysicalWindow.h"

namespace nfgui {
namespace {

constexpr Point kFarCorner = {32766, 32766};  // of the screen, however large that is

}  // namespace

CFrontPanel::CFrontPanel(CPhysicalWindow& window, CNfObjectServer& engine, std::string_view options,
                         CNfMenuBrennFP_Callback& menu, std::function<void(bool on)> onMonitorPower)
    : window_(window),
      parksPointer_(!HasOption(options, "no_mouse")),
      monitorPower_({.idleTime = engine.FindParameterByName("panel_monitor_power"),
                     .mute = engine.FindParameterByName("panel_monitor_power_mute"),
                     .wake = engine.FindParameterByName("panel_monitor_power_wake"),
                     .onMonitorPower = std::move(onMonitorPower)}),
      knob_(options) {
    if (parksPointer_) window.ShowCursor(false);
    ParkPointer();
    knob_.Start(menu);
}

CFrontPanel::~CFrontPanel() {
    if (parksPointer_) SetCursorPos(kFarCorner);
}

void CFrontPanel::Tick() {
    monitorPower_.Check();
    if (!IsDark()) ParkPointer();
}

// It goes to and fro by a pixel, which also keeps a screen saver away.
void CFrontPanel::ParkPointer() {
    if (!parksPointer_) return;
    isPointerInCorner_ = !isPointerInCorner_;
    const Rect rect = window_.GetWindowRect();
    SetCursorPos({rect.Right() - (isPointerInCorner_ ? 1 : 2), rect.Bottom() - 1});
}

}  // namespace nfgui
