#pragma once

#include <functional>
#include <optional>
#include <string>

#include "nfguipages/services/update/NfSoftwareUpdateHandler.h"
#include "nfmenuguilib/menus/MenuRows.h"
#include "platform/files/Disks.h"

namespace nfgui {

struct CNfMenuSoftwareUpdateSetup {
    CWatchdogLink* watchdog = nullptr;
    std::string mediaPath;  // where the drive is mounted; empty: the watchdog looks for it
    std::string productName;
    bool isScreenSmall = false;
    std::function<void()> closeWindow;
    std::function<std::optional<uint64_t>(const std::string& path)> getFreeBytes = platform::GetFreeBytesOfMedium;
};

// "USB Update": waits for the drive, asks, and has the appliance's watchdog run the updater. That starts when this
// program has ended.
class CNfMenuSoftwareUpdate : public CNfMenuFolder {
public:
    explicit CNfMenuSoftwareUpdate(CNfMenuSoftwareUpdateSetup setup);

    void OnEnter() override;

private:
    class CRunRow;

    const CNfMenuSoftwareUpdateSetup setup_;
    const CNfSoftwareUpdateHandler handler_;
};

}  // namespace nfgui
