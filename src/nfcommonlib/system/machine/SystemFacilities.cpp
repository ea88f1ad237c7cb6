#include "nfcommonlib/system/machine/SystemFacilities.h"

#include <algorithm>

#include "nfcommonlib/text/TimeTexts.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/system/SystemControl.h"
#include "platform/system/SystemInfo.h"

namespace {

constexpr int kMiBShift = 20;

}  // namespace

bool GetWindowsVersionName(std::string& name, int32_t& code, std::string& version) {
    const platform::SystemVersion system = platform::ReadSystemVersion();
    name = system.name.empty() ? "unknown Windows version" : system.name;
    code = 0;
    version = system.version;
    return !version.empty();
}

int32_t GetFreeMemoryMB() {
    constexpr uint64_t kMost = INT32_MAX;
    return static_cast<int32_t>(std::min(platform::ReadMemoryInfo().freeBytes >> kMiBShift, kMost));
}

int64_t GetTotalMemoryMB() {
    return static_cast<int64_t>(platform::ReadMemoryInfo().totalBytes >> kMiBShift);
}

int32_t ShutdownWindows(const platform::ShutdownRequest& request) {
    return platform::ShutDownComputer(request) ? 1 : 0;
}

CStringAbbr GetBuildTimeText() {
    // The program's file keeps the time of its build when it is installed; a date compiled in would be that of one
    // source file.
    const auto info = platform::GetFileInfo(platform::ProgramPath());
    const platform::SystemTime time = platform::FileTimeToSystemTime(info ? info->writeTime : 0);
    char buffer[32];
    FormatSystemTime(buffer, sizeof buffer, time);
    const std::string text = buffer;
    CStringAbbr out;
    out.Add(text);
    out.Add(text.substr(0, text.rfind(':')));
    out.Add(text.substr(0, text.rfind(' ')));
    return out;
}

// --- Idle: no program switches these on ---

bool IsProcessAlive(uint32_t processId) {
    return platform::IsProcessRunning(processId);
}

bool IsTestBuild() {
    return false;
}

std::string GetTestBuildText() {
    return "";
}
