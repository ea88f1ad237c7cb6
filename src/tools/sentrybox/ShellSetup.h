#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>

#include "nfcommonlib/system/programs/WatchdogMessages.h"
#include "platform/system/SystemInfo.h"

namespace sentrybox {

// What the shell knows of its machine. The program fills in the real one.
struct ShellSetup {
    using Condition = std::function<bool()>;

    std::string programPath;  // its settings, the update key and its old copies lie beside it
    std::string stateFolder;  // for checked copies of what it finds on media; ends with a separator
    std::string title = WatchdogMessage::kShellTitle;
    platform::WriteFilterState writeFilter = platform::WriteFilterState::Absent;
    const std::atomic<bool>* stopRequested = nullptr;  // by the system, which ends the session

    uint32_t tickMs = 500;
    uint32_t hangLimitMs = 10000;    // for a heartbeat's answer
    uint32_t startLimitMs = 120000;  // for a main program that runs without its window
    uint32_t maintenanceMs = 20000;  // in which Ctrl keeps the machine in maintenance mode
    uint32_t afterMaintenanceMs = 5000;

    Condition isControlKeyHeld = [] { return false; };
    std::function<void(bool show)> showPointer = [](bool) {};
    std::function<void()> showMaintenanceSign = [] {};  // again and again, so that it stays drawn
    std::function<void()> restartSelf = [] {};          // returns only when it fails

    std::string GetSettingsPath() const;
    bool IsStopRequested() const { return stopRequested && *stopRequested; }

    // Every wait of the shell: its window answers meanwhile. False when the time or a stop request came first.
    bool WaitUntil(const Condition& isDone, uint32_t limitMs) const;
    void Pause(int ms) const;
};

}  // namespace sentrybox
