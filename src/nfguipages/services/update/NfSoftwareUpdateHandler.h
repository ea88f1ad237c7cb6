#pragma once

#include "newframeworklib/texts/NfTitle.h"

namespace nfgui {

// The GUI's end of its link to the program that supervises an appliance.
class CWatchdogLink {
public:
    virtual bool IsReachable() const = 0;
    virtual void RequestUpdater() = 0;  // which the watchdog runs when this program has ended

protected:
    ~CWatchdogLink() = default;
};

// On an appliance the watchdog starts the updater. Both operations fail, with a reason for the operator, where there
// is none.
class CNfSoftwareUpdateHandler {
public:
    explicit CNfSoftwareUpdateHandler(CWatchdogLink* watchdog) : watchdog_(watchdog) {}

    [[nodiscard]] bool CheckWatchdog(CStringAbbr& reason) const {
        if (watchdog_ && watchdog_->IsReachable()) return true;
        reason = MakeTitle("Watchdog unavailable!|No watchdog!");
        return false;
    }

    // After true, the caller ends the GUI.
    [[nodiscard]] bool RunUpdater(CStringAbbr& reason) const {
        if (!CheckWatchdog(reason)) return false;
        watchdog_->RequestUpdater();
        return true;
    }

private:
    CWatchdogLink* const watchdog_;
};

}  // namespace nfgui
