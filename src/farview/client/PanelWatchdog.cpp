#include "farview/client/PanelWatchdog.h"

#include <utility>

#include "newframeworklib/tree/base/NfObjectMgr.h"

namespace farview {

CPanelWatchdog::CPanelWatchdog(std::function<void()> onClose) : onClose_(std::move(onClose)) {
    constexpr int kServeMs = 100;
    link_.Connect(this);
    timer_.SetHandler(this);
    if (link_.IsWatchdogFound()) timer_.Start(kServeMs);
}

void CPanelWatchdog::WatchEngine(CNfObjectMgr& tree) {
    if (CNfParameter* const signal = tree.FindParameterByName("placeholder_signal_shutdown")) {
        link_.AttachStopParameter(*signal);
    }
    if (CNfParameter* const signal = tree.FindParameterByName("placeholder_remoteupdater_signal_update")) {
        link_.AttachUpdaterParameter(*signal);
    }
}

}  // namespace farview
