// The way from the command line to a running engine. Every step is logged before it is taken, so the last line of a log
// tells where a start has hung.

#include <algorithm>
#include <cstdio>

#include "nfcommonlib/archive/ZipScript.h"
#include "nfcommonlib/audio/resamplers/FifoResampler.h"
#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/PreinitLog.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/files/WholeFiles.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/life/HomePlace.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/system/ServiceLink.h"
#include "platform/text/Console.h"

namespace {

constexpr int kLockTries = 10;
constexpr uint32_t kLockRetryMs = 250;
constexpr int kCrashFilesKept = 8;
constexpr int kLongestPostBootDelay = 99;  // s
constexpr uint64_t kLongestTrace = 1 << 20;

// Results of a start, and exit statuses.
enum : int { kOk = 0, kSetupFailed = -1, kInitFailed = 5, kNotStarted = 7 };

void PrintAndDebug(const std::string& text) {
    platform::WriteStandardOutput(text);
    DebugPrintf("%s", text.c_str());
}

}  // namespace

// --- Entries ---------------------------------------------------------------------------------------------------------

int CNfProcBase::ServiceCmdLineMain(const std::vector<std::string>& arguments) {
    process_.commandLine = JoinCommandLine(arguments);
    if (const auto result = HandleCommandLine(process_.commandLine)) return *result;
    if (HasOption(process_.commandLine, "zipscript")) {
        PrintAndDebug("NfProcBase - zipscript command line parameter found, handing off control to CZipScript\n");
        CZipScript script;
        script.SetOutput(true, true);
        const bool isDone = script.RunFromCommandLine(process_.commandLine);
        if (const int waitMs = GetOptionInt(process_.commandLine, "wait", 0); waitMs > 0) {
            PrintAndDebug(FormatString("Waiting for %i ms\n", waitMs));
            platform::SleepMs(static_cast<uint32_t>(waitMs));
        }
        if (HasOption(process_.commandLine, "pause")) {
            PrintAndDebug("Press any key to continue . . .\n");
            (void)std::getchar();
        }
        return isDone ? 0 : 1;
    }
    if (HasOption(process_.commandLine, "primekill_running_instance")) return EntryPointInternal();
    return Dispatch(arguments);
}

std::optional<int> CNfProcBase::HandleCommandLine(const std::string& commandLine) {
    if (!HasOption(commandLine, "identify")) return std::nullopt;
    process_.commandLine = commandLine;
    (void)EntryPointInternal();
    return kOk;
}

int CNfProcBase::IdentifyMain(const std::string& commandLine) {
    if (!HasOption(commandLine, "dev_test")) return EntryPointRecovery(commandLine);
    const std::string description = GetSelfDescription();
    platform::WriteStandardOutput(description);
    return description.empty() ? 0 : 1;
}

int CNfProcBase::EntryPoint() {
    startedByService_ = true;
    CrashReportSettings settings = GetCrashReportSettings();
    settings.openReport = false;
    SetCrashReportSettings(settings);
    return EntryPointRecovery(process_.commandLine);
}

int CNfProcBase::EntryPointRecovery(const std::string& commandLine) {
    if (const auto result = HandleCommandLine(commandLine)) return *result;
    InitLogMgr();
    log_.Log(kLogDebug, "-------------------- Procbase EntryPoint -------------------");
    process_.commandLine = commandLine;
    log_.Log(kLogDebug, "Trying EntryPointInternal");
    const int result = EntryPointInternal();
    log_.Log(kLogDebug, "Post EntryPointInternal");
    return result;
}

int CNfProcBase::EntryPointInternal() {
    SetDeadlockMonitoring(true, true);
    if (const int waitMs = GetOptionInt(process_.commandLine, "wait", 0); waitMs > 0) {
        platform::SleepMs(static_cast<uint32_t>(waitMs));
    }
    int result = kOk;
    do {
        if (!RunGuarded([&] { result = RunPass(); })) {
            log_.Log(kLogError, "ExceptionOccured");
            AbandonStart();
            result = kInitFailed;
        }
        if (builder_ && !startedByService_) result = RunMessageLoop();
    } while (isInProcessRestart_);
    return result;
}

// --- One start -------------------------------------------------------------------------------------------------------

int CNfProcBase::RunPass() {
    ResetState();
    LogStep("EPI: CallSetupProcBase");
    if (!CallSetupProcBase()) return kSetupFailed;
    if (HasOption(process_.commandLine, "identify")) {
        WriteIdentity();
        return kOk;
    }
    LogBanner();
    if (HasOption(process_.commandLine, "console")) OpenConsoleWindow();
    if (ReadMasterIniInt("placeholder", 0) == 0) WriteIniInt(1, GetMasterIniSection(), "placeholder");

    LogStep("EPI: InitHomeDir");
    FindPlace();
    if (HasOption(process_.commandLine, "primekill_running_instance")) return PrimeKillRunningInstance();
    if (isFirstPass_) {
        LogStep("EPI: InitTcpConsoles");
        CreateGlobalTcpConsole();
        const int port = GetConsoleBasePort();
        if (logMgr_ && port != 0) logMgr_->StartEchoConsoles(port);
        OpenLogFolder();
    }
    isFirstPass_ = false;
    CFifoResampler::SetQualityOverrides(ReadMasterIniInt("SrcQuality", CFifoResampler::kNoOverride),
                                        ReadMasterIniInt("SrcQualityMPX", CFifoResampler::kNoOverride));
    log_.Log(kLogInfo, "Program: %s", platform::ProgramPath().c_str());
    InitCrashReports();
    PostBootWait();
    OnConfigOptionsFile(GetConfigOptionsPath(), GetConfigOptionsSection());
    InitHostInfo();

    LogStep("EPI: Create VPM");
    CNfPbConfigCallback& callback = *this;
    config_ = std::make_unique<CNfPbConfig>(process_, callback);
    LogStep("EPI: CreateNfCfg");
    const bool hasOptions = config_->CreateNfCfg();
    const bool wantsConfigMode = HasOption(process_.commandLine, "config") || !hasOptions;
    if (!AcquireUNM()) {
        DisableStateSaving();  // the files are those of the other copy
        return kNotStarted;
    }
    if (wantsConfigMode && setup_.configModeAllowed) return kNotStarted;

    if (ReadMasterIniInt("debug_console", 0) != 0) {
        if (IsCommandLineTest()) {
            SetDebugPrintStdout(true);
        } else if (!startedByService_) {
            OpenConsoleWindow();
        }
    }
    const bool wantsRealtime = startedByService_ && GetCfgInt("svc_realtime_prio", 0) != 0;
    if (wantsRealtime && !platform::MakeRealtimeProcess()) {
        log_.Log(kLogWarning, "The service may not run with real-time priority");
    }
    const char* const mode = IsCommandLineTest() ? "command line" : startedByService_ ? "service" : "app";
    eventLog_.Log(kLogInfo, "%s %s starting up as %s", setup_.productName.GetLongestText().c_str(),
                  setup_.version.c_str(), mode);

    LogStep("EPI: ProcBaseInit");
    if (!ProcBaseInit()) return kInitFailed;
    if (!startedByService_) eventLog_.Log(kLogInfo, "Init Complete");
    return kOk;
}

void CNfProcBase::LogStep(const char* text) {
    log_.Log(kLogDebug, "%s", text);
    PreinitLog("%s\n", text);
}

bool CNfProcBase::CallSetupProcBase() {
    if (!setupDone_) {
        setupDone_ = true;
        isSetupGood_ = SetupProcBase(setup_);
    }
    return isSetupGood_;
}

void CNfProcBase::WriteIdentity() const {
    std::string text = setup_.identityName.empty() ? setup_.productName.GetIdentifier() : setup_.identityName;
    text += " x64";
    if (!setup_.identityExtra.empty()) text += " " + setup_.identityExtra;
    const std::string file = GetOptionString(process_.commandLine, "identify");
    if (!file.empty()) (void)platform::WriteWholeFile(file, text);
}

void CNfProcBase::LogBanner() {
    const std::string banner = FormatString(
        "EPI: %s version %s x64 (%s) - compiled %s", setup_.productName.GetLongestText().c_str(),
        setup_.version.c_str(), startedByService_ ? "svc" : "app", GetBuildTimeText().GetLongestText().c_str());
    log_.Log(kLogInfo, "%s", banner.c_str());
    PreinitLog("%s\n", banner.c_str());
    log_.Log(kLogInfo, "gstStartupTimestamp.............: %s", FormatSystemTimeMs(GetPreinitLog().startTime).c_str());
    log_.Log(kLogInfo, "NFPB Constructor timestamp......: %s", FormatSystemTimeMs(constructed_).c_str());
}

void CNfProcBase::FindPlace() {
    std::string hostName;
    GetHostIpMac(&hostName, nullptr, nullptr);
    const NfHomePlace place = FindHomePlace(setup_, {.commandLine = process_.commandLine,
                                                     .iniFolder = ReadMasterIniString("ini_folder", ""),
                                                     .programBaseName = GetProgramBaseName(),
                                                     .hostName = hostName});
    process_.homeFolder = place.folder;
    process_.uniqueName = place.uniqueName;
    platform::SetHomeFolder(place.folder);
}

// --- Logs and crash reports ------------------------------------------------------------------------------------------

void CNfProcBase::InitLogMgr() {
    if (!logMgr_) return;
    CLogMgrConfig config;
    config.periodMs = 10000;
    config.programName = GetConsoleName();
    for (const char* const name : {"Startup", "Audio I/O", "Sonaplex", "Event", "Remote Conn", "Debug"}) {
        CLogMgrSettings log;
        log.name = name;
        OnLogInstance(log);
        config.logs.push_back(log);
    }
    OnLogManagerSettings(config);
    logMgr_->Configure(config);
    if (!GetLogMgr()) SetGlobalLogMgr(logMgr_.get());
    OnLogManagerStarted();
    log_.SetLogMgr(logMgr_.get(), "Startup");
    eventLog_.SetLogMgr(logMgr_.get(), "Event");
    debugLog_.SetLogMgr(logMgr_.get(), "Debug");
}

void CNfProcBase::OpenLogFolder() {
    RotateLargeFile(GetTracePath(), kLongestTrace);
    StartPreinitLog(GetTracePath());
    if (logMgr_) logMgr_->StartThread(GetLogFolder());
    OnLogFolderReady();
    PreinitLog("EPI: Main log folder %s initialized, early logging ends here.\n", GetLogFolder().c_str());
}

void CNfProcBase::InitCrashReports() {
    (void)platform::MakeFolders(GetDumpFolder());
    CrashReportSettings settings = GetCrashReportSettings();
    settings.reportBase = GetDumpFolder() + GetFileNamePart(platform::ProgramPath());
    SetCrashReportSettings(settings);
    PruneCrashFiles(kCrashFilesKept);
}

void CNfProcBase::OpenConsoleWindow() {
    CrashReportSettings settings = GetCrashReportSettings();
    settings.terminateAfterReport = false;
    SetCrashReportSettings(settings);
    const std::string title = GetConsoleName() + " console";
    const bool isUnthreaded = HonourConsoleOption() && GetOptionString(process_.commandLine, "console") == "unthreaded";
    const auto create = isUnthreaded ? CreateDebugConsole : CreateThreadedDebugConsole;
    create(title.c_str(), ReadMasterIniInt("debug_console_x", 100), ReadMasterIniInt("debug_console_y", 100),
           ReadMasterIniInt("debug_console_cx", -1), ReadMasterIniInt("debug_console_cy", -1));
}

// --- Computer --------------------------------------------------------------------------------------------------------

void CNfProcBase::InitHostInfo() {
    NfHostInfo& info = process_.hostInfo;
    info = {"WINSOCK DISABLED", "WINSOCK DISABLED", "WINSOCK DISABLED", ""};
    if (!UsesWinsock()) return;
    GetHostIpMac(&info.hostName, &info.mainAddress, &info.mainAdapter);
    const auto audio = SelectAoipAdapter();
    info.audioAdapter = audio ? audio->friendlyName : "";
}

// Gives network and sound cards time to appear; once for each start of the computer.
void CNfProcBase::PostBootWait() {
    CRegistryHandler key;
    key.SetVolatile(true);
    if (key.OpenKey(nullptr, GetVolatileRegistryKey())) {
        const bool isDone = key.ReadDword("PostBootWaitDone", 0) != 0;
        if (key.WriteDword("PostBootWaitDone", 1) && isDone) return;
    }
    const int delay = ReadProfileInt(GetConfigOptionsPath(), GetConfigOptionsSection(), "post_boot_delay", 0);
    if (delay <= 0) return;
    log_.Log(kLogInfo, "PostBootDelay: %i seconds", delay);
    for (int rest = std::min(delay, kLongestPostBootDelay); rest > 0 && !IsStopRequested(); --rest) {
        DebugPrintf("\rPost-boot delay: %2i", rest);
        platform::SleepMs(1000);
    }
    DebugPrintf("\n");
}

// --- One engine for each place ---------------------------------------------------------------------------------------

bool CNfProcBase::TryAcquireUNM() {
    return uniqueNameMutex_.IsOpen() || uniqueNameMutex_.Create("Global\\" + process_.uniqueName);
}

bool CNfProcBase::AcquireUNM() {
    bool isHeld = TryAcquireUNM();
    for (int i = 1; i <= kLockTries && !isHeld; ++i) {
        log_.Log(kLogInfo, "UNM acquisition failed (try %i)", i);
        platform::SleepMs(kLockRetryMs);
        isHeld = TryAcquireUNM();
    }
    if (isHeld) {
        log_.Log(kLogInfo, "UNM acquired");
    } else {
        log_.Log(kLogInfo, "Unable to acquire UNM, giving up after %i tries", kLockTries);
    }
    return isHeld;
}

bool CNfProcBase::CheckNotRunning(bool isInstalling) {
    if (!CallSetupProcBase()) {
        SetError();
        platform::WriteStandardOutput("Internal error: Unable to initialize internal data structures\n");
        SetNormal();
        return false;
    }
    FindPlace();
    if (TryAcquireUNM()) {
        uniqueNameMutex_.Close();
        return true;
    }
    SetWarning();
    const std::string product = setup_.productName.GetLongestText();
    platform::WriteStandardOutput(
        isInstalling ? "\n" + product + " is already running. Please close it before installing the service.\n\n"
                     : product + " is already running.\n");
    SetNormal();
    return false;
}

void CNfProcBase::CreateIpc() {
    ipc_ = CreateNfProcBaseIpc({.uniqueName = process_.uniqueName,
                                .version = setup_.version,
                                .programPath = platform::ProgramPath(),
                                .commandLine = JoinCommandLine(platform::CurrentArguments()),
                                .isService = startedByService_ && !IsCommandLineTest(),
                                .isCommandLineTest = IsCommandLineTest()});
    if (!ipc_) log_.Log(kLogWarning, "Other programs cannot reach this one: no shared memory");
}

int CNfProcBase::PrimeKillRunningInstance() {
    const auto running = OpenNfProcBaseIpc(process_.uniqueName, setup_.version);
    if (running) running->SetByte(NfProcBaseIpcBlock::kPrimeKillNow, 1);
    platform::WriteStandardOutput(running ? "The running instance has been asked to stop its work.\n"
                                          : "No instance of this version is running.\n");
    return kOk;
}
