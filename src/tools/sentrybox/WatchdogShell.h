#pragma once

#include <optional>
#include <string>
#include <vector>

#include "nfcommonlib/system/programs/WindowStuff.h"
#include "sentrybox/LaunchEntry.h"
#include "sentrybox/MainProgram.h"
#include "sentrybox/ShellSetup.h"
#include "sentrybox/Updaters.h"

namespace sentrybox {

// Also the program's exit status. After OnPurpose the service manager does not start it again before the next boot.
enum class ShellEnd : int { Other = 0, OnPurpose = 76 };

// The appliance's shell. It starts what its settings file names (packaging/appliance/Sentrybox.ini explains them), and
// starts the main program again whenever that ends or hangs. One thread: while it waits for a program, no heartbeat
// goes out.
class CWatchdogShell final : private CWindowStuff_Parent {
public:
    explicit CWatchdogShell(ShellSetup setup);

    ShellEnd Run();

private:
    int ReadInt(const char* section, const char* key, int defaultValue = 0) const;
    void PrepareMachine();
    void LoadEntries();
    bool IsMaintenanceMode() const;
    ShellEnd RunMaintenance();

    ShellEnd Supervise();
    std::optional<ShellEnd> OnTimer();  // none: it goes on
    bool StartMainProgram() { return main_.Start(window_.GetWindow()); }
    void RescueAndRestart();
    bool HandleWindowMessage(WindowHandle window, uint32_t message, int32_t wParam, int32_t lParam,
                             int32_t& result) override;

    void RunFinalLaunches();
    void RunExitEntries();
    ShellEnd EndSession();

    const ShellSetup setup_;
    const CUpdaters updaters_{setup_};
    CMainProgram main_{setup_};
    CLaunchEntry rescue_{setup_};
    std::vector<CLaunchEntry> preLaunch_, utilities_, onExit_;
    CWindowStuff window_{this};

    int request_ = kNoRequest;  // carried out when the main program has ended
    bool isShutdownWanted_ = false;
    bool isLaunchOnce_ = false;
    bool isSupervising_ = true;
    bool isPointerHidden_ = false;
};

}  // namespace sentrybox
