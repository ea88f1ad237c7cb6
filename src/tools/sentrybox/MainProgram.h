#pragma once

#include <string>

#include "platform/system/MessageWindow.h"
#include "platform/system/Process.h"
#include "platform/threads/Clock.h"
#include "sentrybox/ShellSetup.h"

namespace sentrybox {

// The program that is supervised. Engine and front panel give their windows one title, so it is known by its process:
// the one that was started, or one that this has started in turn, as a script does.
class CMainProgram {
public:
    explicit CMainProgram(const ShellSetup& setup) : setup_(setup) {}

    [[nodiscard]] bool Load();  // false when the settings name none

    // Waits for its window and greets it. False when it cannot be started or ends before that.
    bool Start(platform::WindowHandle shellWindow);
    bool IsRunning() const { return process_.IsRunning(); }

    // Sends a heartbeat and waits for the answer. Hung is who gives none in time, or runs for long without a window.
    bool IsHung();

    void Kill();  // and waits for its end

private:
    bool FindAndGreetWindow();

    const ShellSetup& setup_;
    std::string path_, parameters_;
    platform::CProcess process_;
    platform::WindowHandle shellWindow_ = 0, window_ = 0;
    uint32_t windowProcessId_ = 0;
    platform::TickMs lastSignOfLife_ = 0;
};

}  // namespace sentrybox
