// The head of every update package (update/Package.h): installs the Debian package that is packed behind it.

#include <iterator>
#include <string>
#include <vector>

#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/text/Console.h"
#include "update/Package.h"
#include "update/Signature.h"

#define UPDATER_DESCRIPTION "Corvex Updater"
CORVEX_VERSION_NOTE("FileVersion=" CORVEX_VERSION "\0ProductVersion=" CORVEX_VERSION
                    "\0FileDescription=" UPDATER_DESCRIPTION);

namespace {

int Fail(const std::string& text) {
    platform::WriteStandardOutput(text + "\n");
    return 1;
}

int Run(std::vector<std::string> arguments) {
    platform::CProcess process;
    const platform::ProcessStart start{.arguments = std::move(arguments),
                                       .environment = {"DEBIAN_FRONTEND=noninteractive"}};
    return process.Start(start) ? *process.Wait() : Fail(start.arguments.front() + " cannot be started");
}

constexpr char kPatience[] = "-oDPkg::Lock::Timeout=300";

// Nobody is there to be asked which one to keep when a release changes a settings file that the operator has edited:
// his stays, and the new one lies beside it as "NAME.dpkg-dist".
constexpr const char* kKeepEditedFiles[] = {"--force-confdef", "--force-confold"};

int RunDpkg(const std::vector<std::string>& action) {
    std::vector<std::string> arguments = {"dpkg"};
    arguments.insert(arguments.end(), std::begin(kKeepEditedFiles), std::end(kKeepEditedFiles));
    arguments.insert(arguments.end(), action.begin(), action.end());
    return Run(std::move(arguments));
}

int RunApt(const std::string& debPath, const std::vector<std::string>& options) {
    std::vector<std::string> arguments = {
        "apt-get", "install", "--yes", "--reinstall", "--allow-downgrades", "--no-remove", "--no-install-recommends",
        kPatience};
    for (const char* const option : kKeepEditedFiles) arguments.push_back(std::string("-oDPkg::Options::=") + option);
    arguments.insert(arguments.end(), options.begin(), options.end());
    arguments.push_back(debPath);
    return Run(std::move(arguments));
}

// Through apt, which touches nothing when a library is missing. At first it is told of no source of packages, so that a
// station without internet never waits for newer libraries than it needs. The package restarts the engine.
int Install() {
    const std::string self = platform::ReadWholeFile(platform::ProgramPath(), update::kMaxFileBytes).value_or("");
    const std::string_view payload = update::GetPayload(self);
    if (payload.empty()) return Fail("This updater carries no software.");
    const std::string debPath = platform::ProgramPath() + ".deb";
    if (!platform::WriteWholeFile(debPath, payload)) return Fail(debPath + " cannot be written.");

    // After an installation that was cut off apt refuses to work, and only dpkg itself can mend that.
    RunDpkg({"--configure", "--pending"});
    int status = 0;
    if (Run({"apt-get", "check", kPatience}) != 0) {
        status = RunDpkg({"--install", debPath});
    } else {
        status = RunApt(debPath, {"-oDir::Etc::SourceList=/dev/null", "-oDir::Etc::SourceParts=/dev/null"});
        if (status != 0) status = RunApt(debPath, {});
    }
    (void)platform::DeleteFile(debPath);
    return status;
}

}  // namespace

int main() {
    constexpr std::string_view kIdentify = "/IDENTIFY=";
    const std::vector<std::string> arguments = platform::CurrentArguments();
    if (arguments.back().starts_with(kIdentify)) {
        const std::string answerPath = arguments.back().substr(kIdentify.size());
        return WriteProfileString(answerPath, update::kIdentitySection, update::kIdentityKey, UPDATER_DESCRIPTION) ? 0
                                                                                                                   : 1;
    }
    if (arguments.size() == 2 && arguments[1] == "/S") return Install();
    return Fail(UPDATER_DESCRIPTION " " CORVEX_VERSION ". Upload this file to the engine, or run it as root with /S.");
}
