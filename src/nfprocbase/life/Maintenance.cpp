// Everything that the host does again and again, on the threads of the utility timers.

#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/life/SystemLog.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"

namespace {

constexpr std::array<int, 9> kIntervalsMs = {2000, 1000, 500, 250, 100, 50, 25, 15, 10};
constexpr int kSlowIntervalMs = 10000;
constexpr uint32_t kMaintenanceTag = 0x49305332;  // "2S0I"
constexpr uint32_t kSlowTag = 0x49305333;         // "3S0I"

constexpr uint32_t kSleepGapMs = 2000;  // between two ticks of the second: the computer has slept
constexpr int kStallsBeforeEnd = 5;
constexpr int kRelaunchWaitMs = 5000;

}  // namespace

void CNfProcBase::StartUtilityTimers() {
    for (size_t i = 0; i < kIntervalsMs.size(); ++i) {
        CUtilityTimer& timer = maintenanceTimers_[i];
        timer.SetUserTag(kMaintenanceTag);
        timer.SetName(FormatString("CNfProcBase::utilityTimer %ims", kIntervalsMs[i]));
        timer.Start(this, kIntervalsMs[i]);
    }
    systemInfoPending_ = true;
    slowTimer_.SetSingleton(GetUtilityTimerSingleton(UtilityTimerGroup::SlowInit));
    slowTimer_.SetName("CNfProcBase::utilityTimerSlowMaintenance");
    slowTimer_.SetUserTag(kSlowTag);
    slowTimer_.Start(this, kSlowIntervalMs);
}

void CNfProcBase::SuspendUtilityTimers() {
    for (CUtilityTimer& timer : maintenanceTimers_) timer.Suspend();
    slowTimer_.Suspend();
}

void CNfProcBase::StopMaintenanceTimers() {
    for (CUtilityTimer& timer : maintenanceTimers_) timer.Stop();
    slowTimer_.Stop();
}

void CNfProcBase::OnTimer(CUtilityTimer* timer) {
    if (timer->GetUserTag() == kMaintenanceTag) {
        OnMaintenanceTimerInternal(timer->GetInterval());
    } else if (timer->GetUserTag() == kSlowTag) {
        OnSlowMaintenanceTimer();
        (void)config_->FlushConfig(false);  // tries again by itself
        if (systemInfoPending_.exchange(false)) LogSystemInfo(log_);
    } else {
        OnOtherUtilityTimer(*timer);
    }
}

void CNfProcBase::OnMaintenanceTimerInternal(int intervalMs) {
    SetThreadActivity("NFPB OnMaintenanceTimer");
    OnMaintenanceTimer(intervalMs);
    pages_->status.Update(intervalMs);
    const uint32_t now = platform::TickCount();
    switch (intervalMs) {
        case 250:
            SetThreadActivity("NFPB OMTI 250.2");
            UpdateIPC();
            forcedFaults_.OnMaintenanceTimer(now);
            if (const uint32_t due = restartDueTick_; due != 0 && static_cast<int32_t>(now - due) > 0) {
                restartDueTick_ = 0;
                RestartExe();
            }
            break;
        case 500:
            SetThreadActivity("NFPB OMTI 500.1");
            for (const auto& list : audioLists_) list->OnTimer500();
            break;
        case 1000:
            OnSecond();
            break;
        case 2000:
            SetThreadActivity("NFPB OMTI 2000.3");
            LogUptimeMilestone();
            SetThreadActivity("NFPB OMTI 2000.4");
            if (setup_.crashRelaunch) PrepareCrashRelaunch();
            break;
        default:
            break;
    }
    SetThreadActivity(nullptr);
}

void CNfProcBase::OnSecond() {
    constexpr int kHostIntervalMs = 5000;
    SetThreadActivity("NFPB OMTI 1000.1");
    CheckAudioWatchdog();
    if (++secondCount_ % (kHostIntervalMs / 1000) == 0) pages_->status.Update(kHostIntervalMs);
    SetThreadActivity("NFPB OMTI 1000.6");
    for (const auto& list : audioLists_) list->OnTimer1000();
}

void CNfProcBase::CheckAudioWatchdog() {
    const uint32_t now = platform::TickCount();
    const bool isSteady = now - lastSecondTick_ < kSleepGapMs;
    lastSecondTick_ = now;
    if (!isSteady) return;
    const bool isStalled = audioWatchdog_.IsStalled(static_cast<uint32_t>(setup_.audioWatchdogStallMs));
    audioStalls_ = isStalled ? audioStalls_ + 1 : 0;
    if (audioStalls_ > kStallsBeforeEnd) ForceTerminate("AudioWatchdog stalled");
}

void CNfProcBase::LogUptimeMilestone() {
    constexpr int kLastLongText = 5;
    const int milestone = uptime_.CheckMilestone(platform::TickCount(), platform::FileTimeNow());
    if (milestone == 0) return;
    CStringAbbr text;
    pages_->status.FindStatusParameter("status_uptime")->GetTitleWithValue(text);
    log_.Log(kLogInfo, "%s, CPU load: %i %%, Free RAM: %u MB",
             (milestone <= kLastLongText ? text.GetLongestText() : text.GetShortest()).c_str(),
             pages_->status.FindStatusParameter("status_cpu")->GetValue(), static_cast<unsigned>(GetFreeMemoryMB()));
}

// The new copy waits until this one is gone.
void CNfProcBase::PrepareCrashRelaunch() {
    CrashReportSettings settings = GetCrashReportSettings();
    if (startedByService_ || !settings.restartProgram.empty()) return;
    settings.restartProgram = platform::ProgramPath();
    settings.restartCommandLine = StripFirstOption(JoinCommandLine(platform::CurrentArguments()));
    if (GetOptionInt(settings.restartCommandLine, "wait", 0) < kRelaunchWaitMs) {
        RemoveOption(settings.restartCommandLine, "wait", false);
        AppendFormat(settings.restartCommandLine, " wait=%i", kRelaunchWaitMs);
    }
    SetCrashReportSettings(settings);
}

void CNfProcBase::UpdateIPC() {
    using Block = NfProcBaseIpcBlock;
    if (!ipc_) return;
    if (ipc_->GetByte(Block::kBlockConfigSave) != 0) config_->BlockConfigSaving(true);
    if (ipc_->GetByte(Block::kPrimeKillNow) != 0) {
        ipc_->SetByte(Block::kPrimeKillNow, 0);
        log_.Log(kLogInfo, "UpdateIPC PrimeKillNow");
        PrimeKill();
        if (!KeepDevicesOnPrimeKill() && !ProductStopAudio()) StopAudio();
    }
    if (!startedByService_) return;
    // Each request once: the number of a process that has ended is given to another one some day.
    const uint32_t processId = ipc_->GetHaltWhilePID();
    if (processId != std::exchange(seenHaltProcessId_, processId) && processId != 0) {
        log_.Log(kLogInfo, "UpdateIPC HaltWhilePID %i", static_cast<int>(processId));
        if (platform::IsProcessRunning(processId)) {
            SuspendUtilityTimers();
            HaltWhileProcess(processId);
        }
    }
    if (ipc_->GetByte(Block::kRestartService) != 0) {
        log_.Log(kLogInfo, "UpdateIPC RestartService");
        RestartService();
    }
}
