// Saving, restarts, power and sleep, the host's commands, and the messages of a program that is no service.

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/programs/ProcessLaunch.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/life/Commands.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/system/Process.h"

namespace {

// Messages of the program's window, as the system and maintenance tools number them.
enum : uint32_t {
    kEndSession = 22,
    kPowerBroadcast = 536,
    kNothing = 3024,
    kQuit = 3957,
    kRestartInProcess = 5466,
    kRelaunch = 5469,
};
enum : int { kStandby = 4, kSuspend = 5, kResumeStandby = 7, kResumeSuspend = 8 };

constexpr uint32_t kLoopMs = 250;

}  // namespace

// --- Saving ----------------------------------------------------------------------------------------------------------

bool CNfProcBase::SaveState() {
    if (!config_ || config_->IsSavingDisabled()) return true;
    log_.Log(kLogDebug, "Saving State...");
    if (config_->FlushConfig(true)) return true;
    log_.Log(kLogError, "Settings could not be written to the disk");
    return false;
}

void CNfProcBase::DisableStateSaving() {
    if (config_) config_->DisableStateSaving();
}

// --- Restarts --------------------------------------------------------------------------------------------------------

void CNfProcBase::DoRestart() {
    (void)SaveState();
    DoRestartWithoutSave();
}

void CNfProcBase::DoRestartWithoutSave() {
    log_.Log(kLogInfo, "DoRestart called");
    if (startedByService_ && !IsCommandLineTest()) RestartService();
}

void CNfProcBase::RestartExe() {
    log_.Log(kLogInfo, "Restart EXE command issued");
    if (!startedByService_ || IsCommandLineTest()) return;
    log_.Log(kLogInfo, "Calling g_pServiceMgr->RestartService()");
    RestartService();
}

void CNfProcBase::ScheduleExeRestart(int delayMs) {
    log_.Log(kLogInfo, "Schedule EXE restart in %i ms", delayMs);
    const uint32_t due = platform::TickCount() + static_cast<uint32_t>(delayMs);
    restartDueTick_ = due != 0 ? due : 1;
}

bool CNfProcBase::RelaunchExe() {
    std::vector<std::string> arguments = platform::CurrentArguments();
    arguments.front() = platform::ProgramPath();
    platform::CProcess copy;
    return copy.Start({.arguments = std::move(arguments), .newSession = true});
}

// --- Power -----------------------------------------------------------------------------------------------------------

void CNfProcBase::DoSaveConfigAndShutdown(bool restart, bool force) {
    log_.Log(kLogInfo, "DoSaveConfigAndShutdown restart=%i force=%i", restart, force);
    (void)SaveState();
    PowerOff(restart, force);
}

// The system ends this program on its way down. When it refuses, the station stays on the air.
void CNfProcBase::PowerOff(bool restart, bool force) {
    log_.Log(kLogDebug, "PowerOff(bRestart=%i, bForce=%i)", restart, force);
    if (!IsPowerOffAllowed()) return;
    int32_t noReboot = 0;
    CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu", "NoReboot", noReboot);
    if (noReboot != 0) {
        log_.Log(kLogWarning, "PowerOff() ZiVudidu NoReboot flag set");
        return;
    }
    OnPowerOff();
    if (CNfParameter* const signal = pages_ ? pages_->systemInfo.GetShutdownSignal() : nullptr)
        signal->SetValue(this, 1);
    log_.Log(kLogDebug, "Calling SystemShutdown");
    if (logMgr_) logMgr_->Flush();
    if (ShutdownWindows(restart, force) == 0) {
        log_.Log(kLogError, "The computer refuses to %s", restart ? "restart" : "shut down");
    }
}

void CNfProcBase::PowerSleep() {
    if (isAsleep_.exchange(true)) return;
    eventLog_.Log(kLogInfo, "Sleep mode notification");
    log_.Log(kLogDebug, "PowerSleep() - Going to sleep!");
    if (pages_) pages_->status.SetState("Sleep");
    StopAudio();
    if (builder_) builder_->PrepareSleep();
    OnPowerSleep();
}

void CNfProcBase::PowerWake() {
    if (!isAsleep_) return;
    eventLog_.Log(kLogInfo, "Resuming from sleep notification");
    log_.Log(kLogDebug, "PowerWake() - Resuming from sleep!");
    if (pages_) pages_->status.SetState("On");
    if (IsAudioStartAllowed()) StartAudio();
    if (builder_) builder_->Resume();
    OnPowerWake();
    isAsleep_ = false;
}

int CNfProcBase::OnServicePowerEvent(int event) {
    if (event == kStandby || event == kSuspend) {
        log_.Log(kLogDebug, "PBT_APMSTANDBY");
        PowerSleep();
    } else if (event == kResumeStandby || event == kResumeSuspend) {
        log_.Log(kLogDebug, "PBT_APMRESUMESTANDBY");
        PowerWake();
    }
    return 0;
}

// --- Commands --------------------------------------------------------------------------------------------------------

void CNfProcBase::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                      void* /*data*/) {
    if (!parameter) {
        forcedFaults_.OnNotification(platform::TickCount());
        return;
    }
    if (kind != NfKind::Command) return;
    switch (parameter->callbackId) {
        case NfPbCommand::Sleep:
            PowerSleep();
            break;
        case NfPbCommand::Wake:
            PowerWake();
            break;
        case NfPbCommand::ApplyConfig:
            DoRestart();
            break;
        case NfPbCommand::DevUpdate:
            RunDevUpdate();
            break;
        case NfPbCommand::ForceCrashGui:
            log_.Log(kLogAlert, "pxForceCrashGUI command issued");
            break;
        default:
            forcedFaults_.Run(parameter->callbackId, log_);
            break;
    }
}

// A script of the station's own engineers. It runs with all rights of the engine, so nobody else may have written it.
void CNfProcBase::RunDevUpdate() {
    const std::string script = process_.homeFolder + "dev_update.bat";
    if (platform::IsWritableByOthers(script)) {
        log_.Log(kLogError, "%s does not run: others may write it", script.c_str());
        return;
    }
    platform::CProcess process;
    const std::vector<std::string> arguments = {platform::FindProgram("sh"), platform::NativePath(script),
                                                platform::ProgramPath()};
    const bool isStarted =
        process.Start({.arguments = arguments, .workingFolder = process_.homeFolder, .newSession = true});
    log_.Log(kLogInfo, isStarted ? "%s started" : "%s could not be started", script.c_str());
}

// --- As an application -----------------------------------------------------------------------------------------------

int CNfProcBase::RunMessageLoop() {
    log_.Log(kLogDebug, "EPI: Enter Message Loop");
    CWindowStuff window(this);
    if (!window.Create(GetUtilityWindowNames())) {
        log_.Log(kLogWarning, "Other programs cannot reach this one: no message window");
    }
    loopEnd_ = LoopEnd::None;
    while (loopEnd_ == LoopEnd::None && !IsStopRequested()) platform::ServeWindowMessages(kLoopMs);
    window.Destroy();

    isInProcessRestart_ = loopEnd_ == LoopEnd::RestartInProcess;
    ForceQuit();
    if (loopEnd_ == LoopEnd::Relaunch) {
        platform::SleepMs(static_cast<uint32_t>(setup_.restartDelayMs));
        if (!RelaunchExe()) log_.Log(kLogError, "The program could not be started again");
    }
    return 0;
}

bool CNfProcBase::HandleWindowMessage(platform::WindowHandle /*window*/, uint32_t message, int32_t wParam,
                                      int32_t lParam, int32_t& result) {
    result = 0;
    const auto isMeant = [&] { return wParam == static_cast<int32_t>(message) && lParam == wParam; };
    switch (message) {
        case kEndSession:
            log_.Log(kLogDebug, "EPI: WM_ENDSESSION");
            [[fallthrough]];
        case kQuit:
            loopEnd_ = LoopEnd::Quit;
            return true;
        case kRestartInProcess:
            if (isMeant()) loopEnd_ = LoopEnd::RestartInProcess;
            return true;
        case kRelaunch:
            if (isMeant()) loopEnd_ = LoopEnd::Relaunch;
            return true;
        case kNothing:
            return true;
        case kPowerBroadcast:
            OnServicePowerEvent(wParam);
            return false;
        default:
            return false;
    }
}
