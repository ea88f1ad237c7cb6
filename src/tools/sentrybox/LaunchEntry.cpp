#include "sentrybox/LaunchEntry.h"

#include <algorithm>

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "sentrybox/Programs.h"

namespace sentrybox {
namespace {

bool IsEmptyOrPresent(const std::string& path) {
    return path.empty() || platform::GetFileInfo(path);
}

}  // namespace

// "NoWindow" and "Wow64" mean nothing on this system.
void CLaunchEntry::Load(const std::string& section, std::optional<int> waitMs) {
    const std::string file = setup_.GetSettingsPath();
    path_ = ReadProfileString(file, section, "LaunchPath", "");
    parameters_ = ReadProfileString(file, section, "LaunchParams", "");
    conditionPath_ = ReadProfileString(file, section, "LaunchIfFilePresent", "");
    waitMs_ = waitMs.value_or(ReadProfileInt(file, section, "Wait", 0));
    allowsMultiple_ = ReadProfileInt(file, section, "AllowMultiple", 0) != 0;
    isPending_ = !path_.empty();
}

bool CLaunchEntry::IsReady() const {
    return IsEmptyOrPresent(conditionPath_) && IsEmptyOrPresent(path_);
}

void CLaunchEntry::Launch(bool isForced) {
    if (path_.empty() || !(isForced || isPending_) || !IsEmptyOrPresent(conditionPath_)) return;
    if (path_.find_first_of("*?") != std::string::npos) {
        const std::optional<std::string> match = FindProgramFile(path_);
        if (!match) return;
        path_ = *match;
    }
    if (!isForced && !allowsMultiple_ && IsRunningAlready()) return;

    isPending_ = false;
    const std::optional<std::string> program = TakeTrusted(setup_, path_);
    if (program && StartProgram(process_, *program, parameters_, path_) && waitMs_ < 0) WaitForEnd(setup_, process_);
}

void CLaunchEntry::LaunchAfterDelay() {
    if (!firstTick_) firstTick_ = platform::TickCount();
    if (int64_t{platform::TickCount() - *firstTick_} > waitMs_) Launch(false);
}

// What an earlier run of the shell has started stays in the process list when it has ended.
bool CLaunchEntry::IsRunningAlready() const {
    const std::string name = GetFileNamePart(path_);
    return std::ranges::any_of(platform::ListProcesses(), [&](const platform::ProcessInfo& process) {
        return EqualNoCase(process.name, name) && platform::IsProcessRunning(process.id);
    });
}

}  // namespace sentrybox
