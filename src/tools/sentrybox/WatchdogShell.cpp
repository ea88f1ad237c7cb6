#include "sentrybox/WatchdogShell.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/system/ProcessGroup.h"

namespace sentrybox {
namespace {

using namespace WatchdogMessage;

constexpr int kEntriesInGroup = 10;

}  // namespace

CWatchdogShell::CWatchdogShell(ShellSetup setup) : setup_(std::move(setup)) {}

// --- Starting --------------------------------------------------------------------------------------------------------

ShellEnd CWatchdogShell::Run() {
    PrepareMachine();
    updaters_.DeleteOldCopies();
    if (ReadInt("Updater", "TryUpdaterFirst", 1) != 0 && updaters_.RunUpdater(kUpdater, false)) {
        setup_.restartSelf();
        return ShellEnd::Other;
    }
    isShutdownWanted_ = isLaunchOnce_ = ReadInt("Launch", "LaunchOnce") != 0;
    setup_.Pause(ReadInt("Launch", "Wait"));
    if (!main_.Load()) {
        DebugPrintf("%s names no program to start\n", setup_.GetSettingsPath().c_str());
        return ShellEnd::OnPurpose;
    }

    window_.Create(setup_.title);
    LoadEntries();
    rescue_.Launch(true);
    for (CLaunchEntry& entry : preLaunch_) entry.Launch(false);
    if (IsMaintenanceMode()) return RunMaintenance();
    for (CLaunchEntry& entry : utilities_) {
        if (entry.GetWaitMs() < 0) entry.Launch(false);
    }
    if (StartMainProgram() || setup_.IsStopRequested()) return Supervise();
    DebugPrintf("The main program did not come up\n");
    rescue_.Launch(true);
    RunFinalLaunches();
    return isLaunchOnce_ ? ShellEnd::OnPurpose : ShellEnd::Other;
}

int CWatchdogShell::ReadInt(const char* section, const char* key, int defaultValue) const {
    return ReadProfileInt(setup_.GetSettingsPath(), section, key, defaultValue);
}

void CWatchdogShell::PrepareMachine() {
    const std::string bootKey = ReadProfileString(setup_.GetSettingsPath(), "Misc", "BootCompletedRegKey", "");
    CRegistryHandler key;
    key.SetRootKey(platform::RegistryRoot::LocalMachine);
    key.SetVolatile(true);
    if (!bootKey.empty() && key.OpenKey(nullptr, bootKey)) key.WriteDword("BootCompleted", 1);

    isPointerHidden_ = ReadInt("Misc", "HideMousePointer") != 0;
    if (isPointerHidden_) setup_.showPointer(false);
}

void CWatchdogShell::LoadEntries() {
    rescue_.Load("LaunchRescue", CLaunchEntry::kWaitForEnd);
    for (int number = 1; number <= kEntriesInGroup; ++number) {
        const std::string suffix = std::to_string(number);
        preLaunch_.emplace_back(setup_).Load("PreLaunch" + suffix, 0);
        utilities_.emplace_back(setup_).Load("UtilityLaunch" + suffix);
        onExit_.emplace_back(setup_).Load(number == 1 ? "LaunchOnExit" : "LaunchOnExit" + suffix, 0);
    }
}

// --- With the write filter switched off ------------------------------------------------------------------------------

// A machine on which a user logs in to an ordinary desktop runs as ever.
bool CWatchdogShell::IsMaintenanceMode() const {
    if (setup_.writeFilter != platform::WriteFilterState::Disabled) return false;
    std::string login;
    CRegistryHandler::ReadStringAt(platform::RegistryRoot::LocalMachine,
                                   "SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\Winlogon", "Userinit", login);
    return ReadInt("Misc", "UserInstallWin8") == 0 || FindNoCase(login, "userinit.exe") < 0;
}

ShellEnd CWatchdogShell::RunMaintenance() {
    const auto isInterrupted = [this] {
        setup_.showMaintenanceSign();
        return setup_.isControlKeyHeld();
    };
    if (setup_.WaitUntil(isInterrupted, setup_.maintenanceMs)) {
        RunFinalLaunches();
        return ShellEnd::OnPurpose;
    }
    if (setup_.IsStopRequested()) return EndSession();

    CLaunchEntry entry(setup_);
    entry.Load("UwfLaunch", CLaunchEntry::kWaitForEnd);
    if (entry.NamesProgram() && entry.IsReady()) {
        entry.Launch(true);
        setup_.Pause(static_cast<int>(setup_.afterMaintenanceMs));
        if (setup_.IsStopRequested()) return EndSession();
        RunFinalLaunches();
        return ShellEnd::OnPurpose;
    }
    entry.Load("UwfEnable", CLaunchEntry::kWaitForEnd);
    if (!entry.NamesProgram()) {
        // A restart would change nothing, and take the station off the air again and again. The sign comes back
        // instead.
        RunFinalLaunches();
        return ShellEnd::Other;
    }
    if (entry.IsReady()) entry.Launch(true);
    if (ShutdownWindows({.restart = true, .force = true}) == 0) DebugPrintf("The computer refuses to restart\n");
    return ShellEnd::Other;
}

// --- Supervising -----------------------------------------------------------------------------------------------------

ShellEnd CWatchdogShell::Supervise() {
    // The end of a program that has lived through a tick is acted on at once; one that ends sooner waits for the tick.
    bool hasLived = false;
    while (true) {
        setup_.WaitUntil([&] { return hasLived && isSupervising_ && !main_.IsRunning(); }, setup_.tickMs);
        if (setup_.IsStopRequested()) return EndSession();
        platform::ServeWindowMessages(0);  // its last words
        hasLived = main_.IsRunning();
        if (!isSupervising_) continue;
        if (const std::optional<ShellEnd> end = OnTimer()) return *end;
    }
}

std::optional<ShellEnd> CWatchdogShell::OnTimer() {
    if (main_.IsRunning()) {
        if (main_.IsHung()) {
            DebugPrintf("HUNG!! Terminating.\n");
            if (!isShutdownWanted_) {
                main_.Kill();
                RescueAndRestart();
            }
        }
        for (CLaunchEntry& entry : utilities_) entry.LaunchAfterDelay();
        return {};
    }
    if (request_ != kNoRequest) {
        updaters_.RunUpdater(request_, true);
        if (setup_.IsStopRequested()) return {};  // the session ends instead
        setup_.restartSelf();
        return ShellEnd::Other;
    }
    if (isShutdownWanted_ || setup_.isControlKeyHeld()) {
        RunExitEntries();
        if (isPointerHidden_) setup_.showPointer(true);
        return ShellEnd::OnPurpose;
    }
    DebugPrintf("The main program has ended, and is started again\n");
    RescueAndRestart();
    return {};
}

void CWatchdogShell::RescueAndRestart() {
    rescue_.Launch(true);
    if (!setup_.IsStopRequested()) StartMainProgram();
}

bool CWatchdogShell::HandleWindowMessage(WindowHandle /*window*/, uint32_t message, int32_t wParam, int32_t lParam,
                                         int32_t& result) {
    const auto is = [&](uint32_t number, int32_t choice) {
        return message == number && wParam == choice && lParam == -choice;
    };
    if (is(kIsThere, kFirst)) {
        result = kPresent;
        return true;
    }
    if (is(kEnd, kFirst)) {
        DebugPrintf("SHUTDOWN\n");
        isShutdownWanted_ = true;
    } else if (is(kEnd, kSecond)) {
        isSupervising_ = false;
    } else if (is(kEnd, kThird)) {
        isSupervising_ = true;
    } else if (is(kRunAfter, kFirst)) {
        DebugPrintf("UPDATE\n");
        request_ = kUpdater;
    } else if (is(kRunAfter, kSecond)) {
        DebugPrintf("ALT_UPDATE\n");
        request_ = kRemoteUpdater;
    } else if (message == kRunAfter && wParam == kRecovery && lParam >= kFirstRecovery && lParam <= kLastRecovery) {
        request_ = lParam;
    }
    return false;
}

// --- Ending ----------------------------------------------------------------------------------------------------------

void CWatchdogShell::RunFinalLaunches() {
    for (CLaunchEntry& entry : utilities_) {
        if (isLaunchOnce_) setup_.Pause(entry.GetWaitMs());
        entry.Launch(false);
    }
    RunExitEntries();
}

// They get some time, since the service manager kills what is left when the shell has gone.
void CWatchdogShell::RunExitEntries() {
    for (CLaunchEntry& entry : onExit_) entry.Launch(false);
    setup_.WaitUntil([this] { return std::ranges::none_of(onExit_, &CLaunchEntry::IsRunning); }, setup_.hangLimitMs);
}

// The system ends the shell. What it has started lives in sessions of its own, and would not hear of that;
// and what is left when the shell has gone is killed, so it waits for them.
ShellEnd CWatchdogShell::EndSession() {
    constexpr uint32_t kPollMs = 50;
    platform::AskChildGroupsToEnd();
    RunExitEntries();
    for (uint32_t waitedMs = 0; waitedMs < setup_.hangLimitMs && platform::HasRunningChildren(); waitedMs += kPollMs) {
        platform::SleepMs(kPollMs);
    }
    main_.Kill();
    return ShellEnd::Other;
}

}  // namespace sentrybox
