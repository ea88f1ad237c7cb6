#include "nfprocbase/logs/NfPbLogs.h"

#include <atomic>

#include "newframeworklib/NfLog.h"
#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/PreinitLog.h"
#include "nfcommonlib/system/files/RotateFiles.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "platform/system/SystemControl.h"

namespace {

constexpr uint64_t kLongestTraceBytes = 1 << 20;
constexpr int kGlobalConsolePort = 3270;

std::atomic<CLogMgrClient*> startupLog{nullptr};

void LogToStartup(LogLevel level, const char* text) {
    if (CLogMgrClient* const log = startupLog) log->Log(level, "%s", text);
}

}  // namespace

CNfPbLogs::CNfPbLogs(const CNfPbProcess& process) : process_(process) {
    PreinitLog("NfProcBase constructor\n");
    int32_t noLogMgr = 0;
    CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu", "NoLogMgr", noLogMgr);
    if (noLogMgr == 0) manager_ = std::make_unique<CLogMgr>();
    startupLog = &startup;
    SetNfLogSink(LogToStartup);
    platform::SetRefusalLog([](const std::string& text) { LogToStartup(kLogWarning, text.c_str()); });
}

CNfPbLogs::~CNfPbLogs() {
    SetNfLogSink(nullptr);
    startupLog = nullptr;
    if (GetLogMgr() == manager_.get()) SetGlobalLogMgr(nullptr);
    manager_.reset();
    DebugPrintf("~CNfProcBase() exiting\n");
}

void CNfPbLogs::Configure() {
    if (!manager_) return;
    CNfProcBaseHooks& hooks = *process_.hooks;
    CLogMgrConfig config;
    config.periodMs = 10000;
    config.programName = hooks.GetConsoleName();
    for (const char* const name : {"Startup", "Audio I/O", "Sonaplex", "Event", "Remote Conn", "Debug"}) {
        CLogMgrSettings log;
        log.name = name;
        hooks.OnLogInstance(log);
        config.logs.push_back(log);
    }
    hooks.OnLogManagerSettings(config);
    manager_->Configure(config);
    if (!GetLogMgr()) SetGlobalLogMgr(manager_.get());
    hooks.OnLogManagerStarted();
    startup.SetLogMgr(manager_.get(), "Startup");
    event.SetLogMgr(manager_.get(), "Event");
    debug.SetLogMgr(manager_.get(), "Debug");
}

void CNfPbLogs::LogBanner() {
    const CNfProcBaseInitStruct& setup = *process_.setup;
    const std::string banner = FormatString(
        "EPI: %s version %s x64 (%s) - compiled %s", setup.productName.GetLongestText().c_str(), setup.version.c_str(),
        process_.startedByService ? "svc" : "app", GetBuildTimeText().GetLongestText().c_str());
    startup.Log(kLogInfo, "%s", banner.c_str());
    PreinitLog("%s\n", banner.c_str());
    startup.Log(kLogInfo, "gstStartupTimestamp.............: %s",
                FormatSystemTimeMs(GetPreinitLog().startTime).c_str());
    startup.Log(kLogInfo, "NFPB Constructor timestamp......: %s", FormatSystemTimeMs(constructed_).c_str());
}

void CNfPbLogs::OpenFolder() {
    if (isFolderOpen_) return;
    CNfProcBaseHooks& hooks = *process_.hooks;
    LogStep("EPI: InitTcpConsoles");
    hooks.CreateGlobalTcpConsole();
    const int port = hooks.GetConsoleBasePort();
    if (manager_ && port != 0) manager_->StartEchoConsoles(port);

    RotateLargeFile(process_.GetTracePath(), kLongestTraceBytes);
    StartPreinitLog(process_.GetTracePath());
    if (manager_) manager_->StartThread(process_.GetLogFolder());
    hooks.OnLogFolderReady();
    PreinitLog("EPI: Main log folder %s initialized, early logging ends here.\n", process_.GetLogFolder().c_str());
    isFolderOpen_ = true;
}

void CNfPbLogs::CreateGlobalTcpConsole() {
    if (!console_.IsRunning()) console_.Start(kGlobalConsolePort, "NfProcBase_TcpDebugConsoleGlobal");
}

void CNfPbLogs::OpenConsoleWindow() const {
    CrashReportSettings settings = GetCrashReportSettings();
    settings.terminateAfterReport = false;
    SetCrashReportSettings(settings);
    const std::string title = process_.hooks->GetConsoleName() + " console";
    const bool isUnthreaded =
        process_.hooks->HonourConsoleOption() && GetOptionString(process_.commandLine, "console") == "unthreaded";
    const auto create = isUnthreaded ? CreateDebugConsole : CreateThreadedDebugConsole;
    const auto read = [](const char* key, int fallback) { return ReadIniInt(fallback, kMasterIniSection, key); };
    create(title.c_str(), read("debug_console_x", 100), read("debug_console_y", 100), read("debug_console_cx", -1),
           read("debug_console_cy", -1));
}

void CNfPbLogs::LogStep(const char* text) {
    startup.Log(kLogDebug, "%s", text);
    PreinitLog("%s\n", text);
}

void CNfPbLogs::Flush() {
    if (manager_) manager_->Flush();
}
