#include "sentrybox/Updaters.h"

#include "nfcommonlib/data/encodings/Digests.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "platform/system/SystemControl.h"
#include "sentrybox/Programs.h"

namespace sentrybox {
namespace {

std::string SectionOf(int request) {
    if (request >= kFirstRecovery && request <= kLastRecovery) return FormatString("Recovery%i", request);
    return request == kRemoteUpdater ? "RemoteUpdater" : "Updater";
}

// Notes that this program runs; true when it has not since the computer started.
bool NoteRun(const std::string& path) {
    const std::string file = platform::ReadWholeFile(path).value_or("");
    Md5Context digest;
    Md5Init(digest);
    Md5Update(digest, file.data(), static_cast<unsigned>(file.size()));
    Md5Final(digest);
    std::string name;
    for (const uint8_t byte : digest.digest) AppendFormat(name, "%02x", byte);

    CRegistryHandler key;
    key.SetRootKey(platform::RegistryRoot::LocalMachine);
    key.SetVolatile(true);
    return key.OpenKey(nullptr, "SOFTWARE\\NfVolatile\\Sentrybox") && key.WriteDwordIfChanged(name, 1);
}

}  // namespace

std::vector<std::string> ListDriveTries(const std::string& path, const std::string& letters) {
    if (letters.size() != 3) return {path};
    const int first = letters.front(), last = letters.back(), step = first <= last ? 1 : -1;
    std::vector<std::string> tries;
    for (int letter = first; letter != last + step; letter += step) {
        tries.push_back(static_cast<char>(letter) + path.substr(1));
    }
    return tries;
}

void CUpdaters::DeleteOldCopies() const {
    constexpr int kLastCopy = 9;
    for (int copy = 1; copy <= kLastCopy; ++copy) {
        (void)platform::DeleteFile(StripFileExtension(setup_.programPath) + FormatString(".%03i", copy));
    }
}

bool CUpdaters::HasOldCopy() const {
    return FindProgramFile(StripFileExtension(setup_.programPath) + ".0*").has_value();
}

bool CUpdaters::RunUpdater(int request, bool isAskedFor) const {
    const std::string section = SectionOf(request), file = setup_.GetSettingsPath();
    const std::string path = ReadProfileString(file, section, "LaunchPath", "");
    if (path.empty() || HasOldCopy()) return false;
    const std::vector<std::string> tries =
        ListDriveTries(path, ReadProfileString(file, section, "ScanDriveLetters", ""));
    for (size_t i = 0; i < tries.size() && !setup_.IsStopRequested(); ++i) {
        DebugPrintf("%i: %s\n", static_cast<int>(i), tries[i].c_str());
        const std::optional<std::string> found = FindProgramFile(tries[i]);
        if (found && Run(section, *found, isAskedFor) && HasOldCopy()) return true;
    }
    return false;
}

// "AsAdministrator" is for the packages of an installed unit, which the privileged helper checks again and runs.
bool CUpdaters::Run(const std::string& section, const std::string& path, bool isAskedFor) const {
    const std::optional<std::string> copy = TakeSignedCopy(setup_, path);
    if (!copy) return false;
    const std::string file = setup_.GetSettingsPath();
    bool hasRun = false;
    if (!NoteRun(*copy) && !isAskedFor) {
        DebugPrintf("%s has run already\n", path.c_str());
    } else if (ReadProfileInt(file, section, "AsAdministrator", 0) != 0) {
        hasRun = platform::InstallUpdate(*copy, [this] { return !setup_.IsStopRequested(); });
        DebugPrintf("%s %s\n", path.c_str(), hasRun ? "is installed" : "was not installed");
    } else {
        platform::CProcess process;
        hasRun = StartProgram(process, *copy, ReadProfileString(file, section, "LaunchParams", ""), path);
        WaitForEnd(setup_, process);
    }
    (void)platform::DeleteFile(*copy);
    return hasRun;
}

}  // namespace sentrybox
