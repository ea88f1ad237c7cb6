#pragma once

#include <functional>

#include "newframeworklib/appliance/NfRackmount.h"
#include "nfcommonlib/timers/GuiTimer.h"
#include "nfguipages/base/GuiRelay.h"
#include "nfguipages/services/update/NfSoftwareUpdateHandler.h"

class CNfObjectMgr;

namespace farview {

// A front panel's link to the watchdog that has started it. The GUI thread answers the heartbeats, so a panel that
// hangs is noticed.
class CPanelWatchdog final : public nfgui::CWatchdogLink, private CNfRackmount_Callback, private CGuiTimer_Handler {
public:
    // Called on the GUI thread when an updater waits for this program to end.
    explicit CPanelWatchdog(std::function<void()> onClose);

    // Passes on what the engine signals: that it switches the computer off, and the choices of its recovery mode. The
    // tree must outlive this object.
    void WatchEngine(CNfObjectMgr& tree);
    void Send(CNfRackmount::Command command) { link_.SendWatchdogCommand(command); }

    bool IsReachable() const override { return link_.IsWatchdogFound() && link_.GetWatchdogWindow() != 0; }
    void RequestUpdater() override { Send(CNfRackmount::Command::RunUpdater); }

private:
    void OnWatchdogClose() override { relay_.PostTask(onClose_); }
    void OnGuiTimer(CGuiTimer*) override { platform::ServeWindowMessages(0); }

    const std::function<void()> onClose_;
    nfgui::CGuiRelay relay_;
    CGuiTimer timer_;
    CNfRackmount link_;
};

}  // namespace farview
