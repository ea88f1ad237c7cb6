#include "sentrybox/MainProgram.h"

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "platform/system/ProcessGroup.h"
#include "sentrybox/Programs.h"

namespace sentrybox {

using namespace WatchdogMessage;

bool CMainProgram::Load() {
    path_ = ReadProfileString(setup_.GetSettingsPath(), "Launch", "LaunchPath", "");
    parameters_ = ReadProfileString(setup_.GetSettingsPath(), "Launch", "LaunchParams", "");
    return !path_.empty();
}

bool CMainProgram::Start(platform::WindowHandle shellWindow) {
    shellWindow_ = shellWindow;
    window_ = 0;
    lastSignOfLife_ = platform::TickCount();
    const std::optional<std::string> program = TakeTrusted(setup_, path_);
    if (!program || !StartProgram(process_, *program, parameters_, path_)) return false;
    setup_.WaitUntil([this] { return FindAndGreetWindow() || !IsRunning(); }, setup_.startLimitMs);
    return window_ != 0 || IsRunning();
}

// Also for a program that makes its window anew while it runs.
bool CMainProgram::FindAndGreetWindow() {
    if (window_ != 0 && platform::FindWindowOfProcess(kClientTitle, windowProcessId_) == window_) return true;
    window_ = 0;
    for (const uint32_t processId : platform::ListProcessGroup(process_)) {
        window_ = platform::FindWindowOfProcess(kClientTitle, processId);
        if (window_ == 0) continue;
        windowProcessId_ = processId;
        platform::PostWindowMessage(window_, {kHello, kFirst, static_cast<int32_t>(shellWindow_)});
        return true;
    }
    return false;
}

bool CMainProgram::IsHung() {
    if (!FindAndGreetWindow()) return platform::TickCount() - lastSignOfLife_ >= setup_.startLimitMs;
    lastSignOfLife_ = platform::TickCount();
    const auto anyNumber = static_cast<int32_t>(platform::MonotonicUs());
    if (platform::SendWindowMessage(window_, {kHeartbeat, anyNumber, anyNumber >> 8}, setup_.hangLimitMs)) return false;
    // A window that vanishes ends the wait early, and is no hang.
    return platform::IsWindow(window_) && platform::TickCount() - lastSignOfLife_ >= setup_.hangLimitMs;
}

void CMainProgram::Kill() {
    platform::KillProcessGroup(process_);
    process_.Wait(setup_.hangLimitMs);
}

}  // namespace sentrybox
