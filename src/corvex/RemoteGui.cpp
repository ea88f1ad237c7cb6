#include "corvex/RemoteGui.h"

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/programs/ProcessLaunch.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/NfHttp.h"
#include "platform/files/File.h"

namespace {

constexpr struct {
    const char* option;
    const char* argument;
} kLaunches[] = {{"fp", "fake_fp"}, {"gui", "no_reconnect"}};

std::string FindInstalledCopy() {
    std::string folder;
    CRegistryHandler::ReadStringAt(platform::RegistryRoot::CurrentUser,
                                   R"(Software\Microsoft\Windows\CurrentVersion\Uninstall\Farview)", "InstallLocation",
                                   folder);
    return folder.empty() ? "farview" : StripQuotes(folder) + "Farview";
}

}  // namespace

void OfferRemoteGui(CNfHttpOptions& options) {
    const std::string file = GetModuleFolder() + "Panel.gui";
    if (!platform::FileExists(file)) return;
    CNfHttpDownload& download = options.downloads.emplace_back();
    download.filePath = file;
    download.urlPath = "/Farview.exe";
    download.title = "Download Remote Interface (Linux Application)";
    download.program = "Farview";
}

void LaunchRemoteGui(const std::string& commandLine, int port, CLogMgrClient& log) {
    for (const auto& [option, argument] : kLaunches) {
        CreateProcessHelperInfo launch;
        if (!GetOptionStringIfPresent(commandLine, option, launch.path)) continue;
        if (launch.path.empty()) launch.path = FindInstalledCopy();
        launch.searchPath = GetFileNamePart(launch.path) == launch.path;
        launch.parameters = FormatString("host=127.0.0.1 port=%i %s", port, argument);
        if (!CreateProcessHelper(launch)) {
            log.Log(kLogWarning, "Unable to start %s: %s", launch.path.c_str(), launch.errorText.c_str());
        }
    }
}
