#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "desktop/Screen.h"
#include "desktop/sdl/SdlDesktop.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "platform/system/ServiceLink.h"
#include "sentrybox/WatchdogShell.h"
#include "textwindow/TextWindow.h"

namespace {

std::atomic<bool> stopRequested{false};

void WatchStopRequests() {
    static platform::CEvent wake;
    platform::WatchStopRequests(stopRequested, wake);
}

// The shell's only window on the screen. The display is not touched before it is needed.
class CMaintenanceSign {
public:
    void Show() {
        if (!desktop_) Open();
        if (desktop_) desktop_->RunPending();
    }

private:
    void Open() {
        std::string error;
        desktop_ = platform::OpenDesktop(error);
        if (!desktop_) return;
        WatchStopRequests();  // the desktop has taken them over
        const auto read = [](const char* key, int otherwise) {
            return ReadProfileInt(GetIniPath(), "Misc", key, otherwise);
        };
        const platform::Rect rect = {read("UwfMaintenanceX", 0), read("UwfMaintenanceY", 0),
                                     read("UwfMaintenanceCX", 200), read("UwfMaintenanceCY", 90)};
        window_.emplace(*desktop_, textwindow::CTextWindow::Setup{
                                       .title = "Maintenance Mode...", .rect = rect, .ink = 0xFFFF00, .ground = 0});
        window_->SetText("Maintenance Mode");
    }

    std::unique_ptr<platform::CDesktop> desktop_;
    std::optional<textwindow::CTextWindow> window_;
};

}  // namespace

int main() {
    WatchStopRequests();
    platform::SetHomeFolder(GetModuleFolder());
    SetDebugPrintStdout(true);  // the journal

    CMaintenanceSign sign;
    sentrybox::CWatchdogShell shell({.programPath = platform::ProgramPath(),
                                     .stateFolder = platform::UserDataFolder() + "/Sentrybox/",
                                     .writeFilter = platform::ReadWriteFilterState(),
                                     .stopRequested = &stopRequested,
                                     .isControlKeyHeld = platform::IsControlKeyHeld,
                                     .showPointer = platform::ShowDesktopPointer,
                                     .showMaintenanceSign = [&sign] { sign.Show(); },
                                     // In this very process, whose end would be the end of the session.
                                     .restartSelf = [] { platform::StartThisProgramAgain(); }});
    return static_cast<int>(shell.Run());
}
