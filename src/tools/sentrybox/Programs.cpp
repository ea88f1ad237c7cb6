#include "sentrybox/Programs.h"

#include <utility>

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/programs/ProcessLaunch.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "platform/files/ForeignFile.h"
#include "platform/text/TextCodec.h"
#include "update/Signature.h"

namespace sentrybox {
namespace {

std::string FolderOf(const std::string& path) {
    std::string folder;
    SplitPath(path, &folder, nullptr);
    return folder;
}

std::string ToFullPath(const std::string& path) {
    return platform::TextFromName(platform::NativePath(path));
}

}  // namespace

std::optional<std::string> FindProgramFile(const std::string& pattern) {
    const std::string folder = FolderOf(pattern), name = GetFileNamePart(pattern);
    if (name.find_first_of("*?") != std::string::npos) {
        return FindExistingFile(folder.empty() ? "." : folder, name, false);
    }
    return platform::FileExists(pattern) ? std::optional(pattern) : std::nullopt;
}

std::optional<std::string> TakeSignedCopy(const ShellSetup& setup, const std::string& path) {
    const std::string copy = setup.stateFolder + GetFileNamePart(path);
    std::string error;
    if (update::CopyIfSigned(path, FolderOf(setup.programPath) + "update_key.pub", copy, error)) return copy;
    DebugPrintf("%s does not run: %s\n", path.c_str(), error.c_str());
    return std::nullopt;
}

std::optional<std::string> TakeTrusted(const ShellSetup& setup, const std::string& path) {
    return platform::LeadsOverMedium(path) ? TakeSignedCopy(setup, path) : path;
}

bool StartProgram(platform::CProcess& process, const std::string& program, const std::string& parameters,
                  const std::string& foundAt) {
    CreateProcessHelperInfo start;
    start.path = ToFullPath(program);
    start.parameters = parameters;
    start.workingFolder = FolderOf(ToFullPath(foundAt));
    const bool isStarted = CreateProcessHelper(start);
    if (!isStarted) DebugPrintf("%s cannot be started: %s\n", foundAt.c_str(), start.errorText.c_str());
    process = std::move(start.process);
    return isStarted;
}

void WaitForEnd(const ShellSetup& setup, const platform::CProcess& process) {
    setup.WaitUntil([&] { return !process.IsRunning(); }, platform::kForever);
}

}  // namespace sentrybox
