#include "nfprocbase/service/ServiceMgr.h"

#include <algorithm>
#include <optional>

#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/programs/UacElevation.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/service/ServiceUnit.h"
#include "nfprocbase/service/StopLimit.h"
#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/system/MessageWindow.h"
#include "platform/system/Process.h"
#include "platform/system/ServiceLink.h"
#include "platform/system/SystemControl.h"
#include "platform/text/Console.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kFailed = 1;
constexpr uint32_t kHaltPollMs = 250;
constexpr uint32_t kChildPollMs = 250;
constexpr uint32_t kServeMs = 100;
constexpr uint32_t kRestartDelayMs = 2000, kStopLimitMs = 30000;  // as the unit has them
constexpr int kUsualStopLimitMs = 4700;
constexpr char kStopLimitOption[] = "stop_limit";   // ms, for machines that are much slower than a station's
constexpr char kSupervisorOption[] = "supervisor";  // process id
constexpr char kElevatedOption[] = "-elevated";     // the rights have been asked for already

std::atomic<CServiceMgr*> theServiceMgr{nullptr};

void Print(const std::string& text) {
    platform::WriteStandardOutput(text);
}

// A user who may become administrator is asked to, and a new process with those rights repeats the command. Gives the
// exit status when this process has nothing more to do.
std::optional<int> RepeatAsAdministrator(const std::vector<std::string>& arguments) {
    const CUacElevation elevation;
    if (!platform::IsInstalled() || elevation.IsRunAsAdmin() || !elevation.IsUserInAdminGroup()) return std::nullopt;
    if (std::find(arguments.begin(), arguments.end(), kElevatedOption) != arguments.end()) return std::nullopt;
    std::vector<std::string> options(arguments.begin() + 1, arguments.end());
    options.push_back(kElevatedOption);
    std::string error;
    if (elevation.RelaunchElevated(error, JoinCommandLine(options))) return 0;
    Print(FormatString("ERROR: %s\nRun the command as administrator.\n", error.c_str()));
    return kFailed;
}

}  // namespace

CServiceMgr::CServiceMgr() {
    theServiceMgr = this;
}

CServiceMgr::~CServiceMgr() {
    theServiceMgr = nullptr;
}

CServiceMgr* CServiceMgr::Get() {
    return theServiceMgr;
}

int CServiceMgr::Dispatch(const std::vector<std::string>& arguments) {
    const auto has = [&](size_t i, const char* text) {
        return i < arguments.size() && EqualNoCase(arguments[i], text);
    };
    if (has(1, "servicerun")) return RunService(arguments, false);
    if (has(1, "run")) return RunService(arguments, true);
    if (has(1, "-i") || has(1, "-u")) {
        if (const auto status = RepeatAsAdministrator(arguments)) return *status;
        return has(1, "-i") ? Install(has(2, "-run")) : Uninstall();
    }
    if (has(1, "-system_restart") && has(2, "-force")) return ControlComputer(true);
    if (has(1, "-system_shutdown") && has(2, "-force")) return ControlComputer(false);

    SetNormal();
    const std::string program = GetFileNamePart(platform::ProgramPath());
    Print(
        FormatString("%s %s\n"
                     "  %s run          runs in this console until Ctrl+C\n"
                     "  %s -i [-run]    installs the service [and starts it]\n"
                     "  %s -u           removes the service\n",
                     description_.displayName.c_str(), description_.version.c_str(), program.c_str(), program.c_str(),
                     program.c_str()));
    return kFailed;
}

int CServiceMgr::RunService(const std::vector<std::string>& arguments, bool isCommandLineTest) {
    isCommandLineTest_ = isCommandLineTest;
    platform::WatchStopRequests(stop_, wake_);
    if (!CanRunService()) return kFailed;
    const int supervisor = GetOptionInt(JoinCommandLine(arguments), kSupervisorOption, 0);
    stopLimitMs_ = static_cast<uint32_t>(GetOptionInt(JoinCommandLine(arguments), kStopLimitOption, kUsualStopLimitMs));
    if (supervisor != 0) platform::EndWithParent(static_cast<uint32_t>(supervisor));
    if (!isCommandLineTest && supervisor == 0 && !platform::IsStartedByServiceManager()) return Supervise(arguments);

    isService_ = true;
    if (const int result = EntryPoint(); result != 0) {
        ServiceQuit();
        return result;
    }
    platform::NotifyServiceManager("READY=1");
    return Wait();
}

int CServiceMgr::Wait() {
    while (!stop_ && !restart_ && haltProcessId_ == 0) {
        if (servesWindows_) {
            platform::ServeWindowMessages(kServeMs);
        } else {
            wake_.Wait();
        }
    }
    platform::NotifyServiceManager("STOPPING=1");
    const int status = stop_ ? 0 : ServiceStatus::kRestart;
    std::optional<CStopLimit> limit;  // whoever halts this process needs it afterwards
    if (haltProcessId_ == 0)
        limit.emplace(
            stopLimitMs_, [this] { OnStopOverdue(); }, GetForcedEnd(status));
    ServiceQuit();
    if (limit) limit->DropLastWords();
    while (!stop_ && haltProcessId_ != 0 && platform::IsProcessRunning(haltProcessId_)) wake_.Wait(kHaltPollMs);
    return stop_ ? 0 : ServiceStatus::kRestart;
}

std::function<void()> CServiceMgr::GetForcedEnd(int exitStatus) {
    return [exitStatus] { platform::EndProcess(exitStatus); };
}

// In place of systemd where that is missing: starts the program again by the same rules.
int CServiceMgr::Supervise(const std::vector<std::string>& arguments) {
    platform::ProcessStart start = {.arguments = arguments};
    start.arguments.front() = platform::ProgramPath();
    start.arguments.push_back(FormatString("%s=%u", kSupervisorOption, platform::CurrentProcessId()));
    while (true) {
        platform::CProcess child;
        const int status = child.Start(start) ? AwaitEnd(child) : kFailed;
        if (stop_ || status == 0) return status;
        const std::string text =
            FormatString("%s ended with status %i and is started again.\n", description_.name.c_str(), status);
        platform::WriteConsole(text);
        wake_.Wait(kRestartDelayMs);
        if (stop_) return 0;
    }
}

// Passes a stop request on. A program that hangs on its way out is ended by force.
int CServiceMgr::AwaitEnd(platform::CProcess& child) const {
    std::optional<platform::TickMs> askedAt;
    while (true) {
        if (const auto status = child.Wait(kChildPollMs)) return *status;
        if (!stop_) continue;
        const platform::TickMs now = platform::TickCount();
        if (!askedAt) {
            child.Terminate(false);
            askedAt = now;
        } else if (now - *askedAt > kStopLimitMs) {
            child.Terminate(true);
        }
    }
}

void CServiceMgr::RequestStop() {
    stop_ = true;
    wake_.Set();
}

void CServiceMgr::RestartService() {
    if (!isService_) return;
    restart_ = true;
    wake_.Set();
}

void CServiceMgr::HaltWhileProcess(uint32_t processId) {
    if (!isService_) return;
    haltProcessId_ = processId;
    wake_.Set();
}

bool CServiceMgr::DeleteService() {
    return platform::RemoveUnit(GetUnitName(description_));
}

int CServiceMgr::Install(bool start) {
    if (!CanInstallService()) return kFailed;
    const std::string unit = GetUnitName(description_);
    const bool done = platform::InstallUnit(unit, MakeServiceUnit(description_, platform::ProgramPath())) &&
                      (!start || platform::OrderUnit(unit, platform::UnitOrder::Start));
    if (!done) return ReportFailure(description_.displayName + " could not be installed.");
    Print(description_.displayName + " installed.\n");
    return 0;
}

int CServiceMgr::Uninstall() {
    if (!DeleteService()) return ReportFailure(description_.displayName + " could not be removed.");
    Print(description_.displayName + " removed.\n");
    return 0;
}

int CServiceMgr::ControlComputer(bool restart) {
    // The computer restarts also when the service does not end in time.
    (void)platform::OrderUnit(GetUnitName(description_), platform::UnitOrder::Stop);
    return ShutdownWindows({.restart = restart, .force = true}) != 0 ? 0
                                                                     : ReportFailure("The computer goes on running.");
}

int CServiceMgr::ReportFailure(const std::string& text) {
    const std::string refusal = platform::GetLastRefusal();
    SetError();
    Print(text + (refusal.empty() ? " Are you administrator?\n" : " " + refusal + ".\n"));
    SetNormal();
    return kFailed;
}
