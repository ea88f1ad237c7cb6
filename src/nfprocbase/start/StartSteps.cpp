#include "nfprocbase/start/StartSteps.h"

#include <algorithm>
#include <cstdio>

#include "nfcommonlib/archive/ZipScript.h"
#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "nfprocbase/start/HomePlace.h"
#include "platform/files/File.h"
#include "platform/text/Console.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kCrashFilesKept = 8;
constexpr int kLongestPostBootDelaySeconds = 99;

void PrintAndDebug(const std::string& text) {
    platform::WriteStandardOutput(text);
    DebugPrintf("%s", text.c_str());
}

}  // namespace

int RunZipScript(CNfPbProcess& process) {
    const std::string& commandLine = process.commandLine;
    FindPlace(process);
    platform::SetHomeFolder(platform::HomeFolder(), true);
    PrintAndDebug("NfProcBase - zipscript command line parameter found, handing off control to CZipScript\n");
    CZipScript script;
    script.SetOutput({.debugConsole = true, .standardOutput = true});
    const bool isDone = script.RunFromCommandLine(commandLine);
    if (const int waitMs = GetOptionInt(commandLine, "wait", 0); waitMs > 0) {
        PrintAndDebug(FormatString("Waiting for %i ms\n", waitMs));
        platform::SleepMs(static_cast<uint32_t>(waitMs));
    }
    if (HasOption(commandLine, "pause")) {
        PrintAndDebug("Press any key to continue . . .\n");
        (void)std::getchar();
    }
    return isDone ? 0 : 1;
}

std::string GetIdentityText(const CNfProcBaseInitStruct& setup) {
    std::string text = setup.identityName.empty() ? setup.productName.GetIdentifier() : setup.identityName;
    text += " x64";
    if (!setup.identityExtra.empty()) text += " " + setup.identityExtra;
    return text;
}

void WriteIdentity(const CNfPbProcess& process) {
    const std::string file = GetOptionString(process.commandLine, "identify");
    if (!file.empty()) (void)platform::WriteWholeFile(file, GetIdentityText(*process.setup));
}

void FindPlace(CNfPbProcess& process) {
    std::string hostName;
    GetHostIpMac(&hostName, nullptr, nullptr);
    const NfHomePlace place = FindHomePlace(
        *process.setup, {.commandLine = process.commandLine,
                         .iniFolder = platform::TextFromOutside(ReadIniString("", kMasterIniSection, "ini_folder")),
                         .programBaseName = process.hooks->GetProgramBaseName(),
                         .hostName = hostName});
    process.homeFolder = place.folder;
    process.uniqueName = place.uniqueName;
    platform::SetHomeFolder(place.folder);
}

void InitHostInfo(CNfPbProcess& process) {
    NfHostInfo& info = process.hostInfo;
    info = {"WINSOCK DISABLED", "WINSOCK DISABLED", "WINSOCK DISABLED", ""};
    if (!process.hooks->UsesWinsock()) return;
    GetHostIpMac(&info.hostName, &info.mainAddress, &info.mainAdapter);
    const auto audio = SelectAoipAdapter();
    info.audioAdapter = audio ? audio->friendlyName : "";
}

void InitCrashReports(const CNfPbProcess& process) {
    (void)platform::MakeFolders(process.GetDumpFolder());
    CrashReportSettings settings = GetCrashReportSettings();
    settings.reportBase = process.GetDumpFolder() + GetFileNamePart(platform::ProgramPath());
    SetCrashReportSettings(settings);
    PruneCrashFiles(kCrashFilesKept);
}

void PostBootWait(const CNfPbProcess& process, const CServiceMgr& service) {
    CRegistryHandler key;
    key.SetVolatile(true);
    if (key.OpenKey(nullptr, process.GetVolatileRegistryKey())) {
        const bool isDone = key.ReadDword("PostBootWaitDone", 0) != 0;
        if (key.WriteDword("PostBootWaitDone", 1) && isDone) return;
    }
    const int delaySeconds =
        ReadProfileInt(process.GetConfigOptionsPath(), process.GetConfigOptionsSection(), "post_boot_delay", 0);
    if (delaySeconds <= 0) return;
    process.log->Log(kLogInfo, "PostBootDelay: %i seconds", delaySeconds);
    for (int rest = std::min(delaySeconds, kLongestPostBootDelaySeconds); rest > 0 && !service.IsStopRequested();
         --rest) {
        DebugPrintf("\rPost-boot delay: %2i", rest);
        platform::SleepMs(1000);
    }
    DebugPrintf("\n");
}

platform::HeldKeys ReadStartKeys(const CNfPbProcess& process) {
    constexpr uint32_t kFirstKeyMs = 250, kSecondKeyMs = 500;
    if (process.startedByService || !platform::ReadHeldKeys()) return {};
    const auto readAfter = [](uint32_t waitMs) {
        platform::SleepMs(waitMs);
        return platform::ReadHeldKeys().value_or(platform::HeldKeys{});
    };
    const platform::HeldKeys keys = readAfter(kFirstKeyMs);
    return keys.control || keys.alt ? readAfter(kSecondKeyMs) : keys;
}
