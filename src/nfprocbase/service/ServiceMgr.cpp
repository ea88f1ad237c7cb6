#include "nfprocbase/service/ServiceMgr.h"

#include <algorithm>
#include <cstdlib>

#include "nfcommonlib/system/SystemFacilities.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/service/ServiceUnit.h"
#include "platform/Console.h"
#include "platform/File.h"
#include "platform/Process.h"
#include "platform/ServiceLink.h"

namespace {

constexpr int kFailed = 1;
constexpr uint32_t kHaltPollMs = 250;
constexpr uint32_t kChildPollMs = 250;
constexpr uint32_t kRestartDelayMs = 2000;  // as the unit has it
constexpr char kSupervisedMark[] = "CORVEX_SUPERVISED";

std::atomic<CServiceMgr*> theServiceMgr{nullptr};

void Print(const std::string& text) {
    platform::WriteStandardOutput(text);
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
    if (has(1, "-i")) return Install(has(2, "-run"));
    if (has(1, "-u")) return Uninstall();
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
    const bool isSupervised = std::getenv(kSupervisedMark) != nullptr;
    if (isSupervised) platform::EndWithParent();
    if (!isCommandLineTest && !isSupervised && !platform::IsStartedByServiceManager()) return Supervise(arguments);

    isService_ = true;
    if (const int result = EntryPoint(); result != 0) {
        ServiceQuit();
        return result;
    }
    platform::NotifyServiceManager("READY=1");
    return Wait();
}

int CServiceMgr::Wait() {
    while (!stop_ && !restart_ && haltProcessId_ == 0) wake_.Wait();
    platform::NotifyServiceManager("STOPPING=1");
    ServiceQuit();
    while (!stop_ && haltProcessId_ != 0 && platform::IsProcessRunning(haltProcessId_)) wake_.Wait(kHaltPollMs);
    return stop_ ? 0 : ServiceStatus::kRestart;
}

// In place of systemd where that is missing: starts the program again by the same rules.
int CServiceMgr::Supervise(const std::vector<std::string>& arguments) {
    platform::ProcessStart start = {.arguments = arguments, .environment = {std::string(kSupervisedMark) + "=1"}};
    start.arguments.front() = platform::ProgramPath();
    while (true) {
        platform::CProcess child;
        if (!child.Start(start)) return kFailed;
        std::optional<int> status;
        bool isAsked = false;
        while (!(status = child.Wait(kChildPollMs))) {
            if (stop_ && !isAsked) child.Terminate(false);
            isAsked = stop_;
        }
        if (stop_ || *status == 0) return *status;
        Print(FormatString("%s ended with status %i and is started again.\n", description_.name.c_str(), *status));
        wake_.Wait(kRestartDelayMs);
        if (stop_) return 0;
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
    return RemoveServiceUnit(description_);
}

int CServiceMgr::Install(bool start) {
    if (!CanInstallService()) return kFailed;
    const bool done =
        RegisterServiceUnit(description_, platform::ProgramPath()) && (!start || StartServiceUnit(description_));
    if (!done) SetError();
    Print(description_.displayName + (done ? " installed.\n" : " could not be installed. Are you administrator?\n"));
    SetNormal();
    return done ? 0 : kFailed;
}

int CServiceMgr::Uninstall() {
    const bool done = DeleteService();
    if (!done) SetError();
    Print(description_.displayName + (done ? " removed.\n" : " could not be removed. Are you administrator?\n"));
    SetNormal();
    return done ? 0 : kFailed;
}

int CServiceMgr::ControlComputer(bool restart) {
    // The computer restarts also when the service does not end in time.
    (void)StopServiceUnit(description_);
    return ShutdownWindows(restart, true) != 0 ? 0 : kFailed;
}
