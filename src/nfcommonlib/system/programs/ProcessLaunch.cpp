#include "nfcommonlib/system/programs/ProcessLaunch.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/machine/SystemErrors.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/system/UserAccounts.h"
#include "platform/text/ErrorNumbers.h"

namespace {

constexpr size_t kMaxCommandLineLength = 1023;

int ThreadLevelOf(uint32_t priorityClass) {
    constexpr std::array<std::pair<uint32_t, int>, 5> kLevels = {{
        {kIdlePriorityClass, -15},
        {kBelowNormalPriorityClass, -1},
        {kAboveNormalPriorityClass, 1},
        {kHighPriorityClass, 2},
        {kRealtimePriorityClass, 15},
    }};
    for (const auto& [known, level] : kLevels) {
        if (known == priorityClass) return level;
    }
    return 0;
}

// Beside this program, then along the search path; empty when there is none.
std::string SearchProgram(const std::string& path) {
    const std::string beside = GetModuleFolder() + path;
    return GetFileNamePart(path) == path && platform::FileExists(beside) ? beside : platform::FindProgram(path);
}

std::vector<std::string> MakeArguments(const CreateProcessHelperInfo& info) {
    std::vector<std::string> out =
        info.quotePath ? SplitParameters(info.parameters) : SplitCommandLine(info.parameters);
    // The program is the file of the path, whatever a whole command line calls it.
    if (info.quotePath || out.empty()) out.insert(out.begin(), "");
    out[0] = info.path;
    return out;
}

bool Fail(CreateProcessHelperInfo& info, int error) {
    info.errorText = FormatSystemError(error);
    return false;
}

}  // namespace

bool CreateProcessHelper(CreateProcessHelperInfo& info) {
    if (info.searchPath) {
        const std::string found = SearchProgram(info.path);
        if (found.empty()) return false;
        info.path = found;
    }
    std::string folder, name;
    SplitPath(info.path, &folder, &name);
    if (info.skipIfRunning && IsProcessRunning(name)) return false;
    // Half a command line could mean something else.
    const size_t length = info.parameters.size() + (info.quotePath ? info.path.size() + 3 : 0);
    if (length > kMaxCommandLineLength) return Fail(info, platform::kErrorNameTooLong);

    platform::ProcessStart start{.arguments = MakeArguments(info),
                                 .workingFolder = info.workingFolder.empty() ? folder : info.workingFolder,
                                 .priority = ThreadLevelOf(info.priorityClass),
                                 .affinityMask = info.affinityMask,
                                 .captureOutput = info.captureOutput_,
                                 .inheritHandles = info.inheritHandles,
                                 .newSession = true};
    if (!info.userName.empty()) {
        start.account = platform::CheckLogin(info.userName, info.password);
        if (!start.account) return Fail(info, platform::LastError());
    }
    if (!info.process.Start(start)) return Fail(info, platform::LastError());
    if (info.waitForExit) info.process.Wait();
    return true;
}

bool IsProcessRunning(const std::string& fileName) {
    const std::vector<platform::ProcessInfo> processes = platform::ListProcesses();
    return std::any_of(processes.begin(), processes.end(),
                       [&](const auto& process) { return EqualNoCase(process.name, fileName); });
}
