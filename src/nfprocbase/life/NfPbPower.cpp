#include "nfprocbase/life/NfPbPower.h"

#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/logs/NfPbLogs.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/system/Process.h"

namespace {

enum PowerEvent : int { kStandby = 4, kSuspend = 5, kResumeStandby = 7, kResumeSuspend = 8 };

constexpr int kRelaunchWaitMs = 5000;

}  // namespace

void CNfPbPower::Reset() {
    sleep_ = Sleep::None;
    restartDueTick_ = 0;
}

// --- The service -----------------------------------------------------------------------------------------------------

bool CNfPbPower::IsRestartable() const {
    return process_.startedByService && !service_.IsCommandLineTest();
}

void CNfPbPower::DoRestartWithoutSave() {
    logs_.startup.Log(kLogInfo, "DoRestart called");
    if (IsRestartable()) service_.RestartService();
}

void CNfPbPower::RestartExe() {
    logs_.startup.Log(kLogInfo, "Restart EXE command issued");
    if (!IsRestartable()) return;
    logs_.startup.Log(kLogInfo, "Calling g_pServiceMgr->RestartService()");
    service_.RestartService();
}

void CNfPbPower::ScheduleExeRestart(int delayMs) {
    logs_.startup.Log(kLogInfo, "Schedule EXE restart in %i ms", delayMs);
    const uint32_t due = platform::TickCount() + static_cast<uint32_t>(delayMs);
    restartDueTick_ = due != 0 ? due : 1;
}

void CNfPbPower::RestartWhenDue(uint32_t nowTick) {
    const uint32_t due = restartDueTick_;
    if (due == 0 || static_cast<int32_t>(nowTick - due) <= 0) return;
    restartDueTick_ = 0;
    RestartExe();
}

// --- The computer ----------------------------------------------------------------------------------------------------

void CNfPbPower::PowerOff(bool restart, bool force) {
    CLogMgrClient& log = logs_.startup;
    log.Log(kLogDebug, "PowerOff(bRestart=%i, bForce=%i)", restart, force);
    if (!process_.hooks->IsPowerOffAllowed()) return;
    int32_t noReboot = 0;
    CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu", "NoReboot", noReboot);
    if (noReboot != 0) {
        log.Log(kLogWarning, "PowerOff() ZiVudidu NoReboot flag set");
        return;
    }
    process_.hooks->OnPowerOff();
    callbacks_.onPowerOff(true);
    log.Log(kLogDebug, "Calling SystemShutdown");
    logs_.Flush();
    if (ShutdownWindows({.restart = restart, .force = force}) != 0) return;
    log.Log(kLogError, "The computer refuses to %s", restart ? "restart" : "shut down");
    callbacks_.onPowerOff(false);
}

void CNfPbPower::PowerSleep() {
    const CGrabSimpleMutex guard(&sleepChange_, "PowerSleep");
    FallAsleep(Sleep::ByWish);
}

void CNfPbPower::PowerWake() {
    const CGrabSimpleMutex guard(&sleepChange_, "PowerWake");
    if (sleep_ != Sleep::None) WakeUp();
}

void CNfPbPower::OnComputerSleep(bool isGoingToSleep) {
    const CGrabSimpleMutex guard(&sleepChange_, "OnComputerSleep");
    if (isGoingToSleep && sleep_ == Sleep::None) FallAsleep(Sleep::WithComputer);
    if (!isGoingToSleep && sleep_ == Sleep::WithComputer) WakeUp();
}

void CNfPbPower::FallAsleep(Sleep reason) {
    if (sleep_.exchange(reason) != Sleep::None) return;
    logs_.event.Log(kLogInfo, "Sleep mode notification");
    logs_.startup.Log(kLogDebug, "PowerSleep() - Going to sleep!");
    callbacks_.onSleep();
    process_.hooks->OnPowerSleep();
}

void CNfPbPower::WakeUp() {
    logs_.event.Log(kLogInfo, "Resuming from sleep notification");
    logs_.startup.Log(kLogDebug, "PowerWake() - Resuming from sleep!");
    callbacks_.onWake();
    process_.hooks->OnPowerWake();
    sleep_ = Sleep::None;
}

void CNfPbPower::OnPowerEvent(int event) {
    if (event == kStandby || event == kSuspend) {
        logs_.startup.Log(kLogDebug, "PBT_APMSTANDBY");
        OnComputerSleep(true);
    } else if (event == kResumeStandby || event == kResumeSuspend) {
        logs_.startup.Log(kLogDebug, "PBT_APMRESUMESTANDBY");
        OnComputerSleep(false);
    }
}

// --- Successors ------------------------------------------------------------------------------------------------------

bool RelaunchExe() {
    std::vector<std::string> arguments = platform::CurrentArguments();
    arguments.front() = platform::ProgramPath();
    platform::CProcess copy;
    return copy.Start({.arguments = std::move(arguments), .newSession = true});
}

void PrepareCrashRelaunch() {
    CrashReportSettings settings = GetCrashReportSettings();
    if (!settings.restartProgram.empty()) return;
    settings.restartProgram = platform::ProgramPath();
    settings.restartCommandLine = JoinCommandLine(platform::CurrentArguments());
    if (GetOptionInt(settings.restartCommandLine, "wait", 0) < kRelaunchWaitMs) {
        RemoveOption(settings.restartCommandLine, "wait", false);
        AppendFormat(settings.restartCommandLine, " wait=%i", kRelaunchWaitMs);
    }
    SetCrashReportSettings(settings);
}

void RunDevUpdate(const CNfPbProcess& process) {
    const std::string script = process.homeFolder + "dev_update.bat";
    if (platform::IsWritableByOthers(script)) {
        process.log->Log(kLogError, "%s does not run: others may write it", script.c_str());
        return;
    }
    platform::CProcess shell;
    const std::vector<std::string> arguments = {platform::FindProgram("sh"), platform::NativePath(script),
                                                platform::ProgramPath()};
    const bool isStarted =
        shell.Start({.arguments = arguments, .workingFolder = process.homeFolder, .newSession = true});
    process.log->Log(kLogInfo, isStarted ? "%s started" : "%s could not be started", script.c_str());
}
