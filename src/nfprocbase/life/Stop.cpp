// The ordered end: nothing new comes in, everything is saved, then audio, servers and blocks stop, whatever hangs.

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/system/programs/ProcessLaunch.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nftcp/web/NfHttp.h"
#include "platform/system/Process.h"
#include "platform/text/Console.h"

namespace {

constexpr int kForcedEndStatus = 692;  // 180 for whoever started the process

// Announces a part of the shutdown to the freeze watchdog.
class CTimedOperationGuard {
public:
    CTimedOperationGuard(const char* name, int limitMs, int graceMs)
        : operation_(GetFreezeTerminate().TimedOperationStart(name, limitMs, graceMs)) {}
    ~CTimedOperationGuard() { GetFreezeTerminate().TimedOperationEnd(operation_); }
    CTimedOperationGuard(const CTimedOperationGuard&) = delete;
    CTimedOperationGuard& operator=(const CTimedOperationGuard&) = delete;

private:
    TimedOperation* const operation_;
};

// False when the work is still not done after the limit; it then goes on with nobody waiting.
bool RunWithin(uint32_t limitMs, const std::function<void()>& work) {
    const auto done = std::make_shared<platform::CEvent>();
    platform::CThread thread;
    const auto body = [done, work] {
        work();
        done->Set();
    };
    if (!thread.Start("RunWithin", body)) {
        work();
        return true;
    }
    if (done->Wait(limitMs)) return true;
    thread.Detach();
    return false;
}

}  // namespace

void CNfProcBase::ServiceQuit() {
    if (!config_) return;  // nothing was built, or a failed start has cleaned up after itself
    log_.Log(kLogDebug, "CNfProcBase::ServiceQuit()");
    ProcBaseQuit();
    log_.Log(kLogDebug, "CNfProcBase::ServiceQuit() returning");
}

void CNfProcBase::AbandonStart() {
    DisableStateSaving();  // half a tree would overwrite the settings of the whole one
    ProcBaseQuit();
}

void CNfProcBase::ForceQuit() {
    if (quitInProgress_.exchange(true)) {
        log_.Log(kLogDebug, "EPI: Ignoring ForceQuit");
        return;
    }
    log_.Log(kLogDebug, "EPI: ProcBaseQuit");
    ProcBaseQuit();
    uniqueNameMutex_.Close();
    log_.Log(kLogDebug, "UNM released");
}

void CNfProcBase::ProcBaseQuit() {
    log_.Log(kLogDebug, "ProcBaseQuit called");
    DebugPrintf("ProcBaseQuit called!\n");
    OnBeforeQuit();
    WakeLogMgr(logMgr_.get());
    const CTimedOperationGuard guard("ProcBaseShutdown", 15000, 120000);

    // Saved before anything that may hang, and again behind it: what stops may still have changed something.
    SignalEnd();
    (void)SaveState();
    StopAudioInTime();
    if (!isInProcessRestart_) EndAllThreads();
    log_.Log(kLogDebug, "StopMaintenanceTimers");
    StopMaintenanceTimers();
    if (ipc_) UpdateIPC();
    ipc_.reset();

    if (builder_) builder_->Stop();
    if (!SaveState()) {
        // The logs lie on the same disk.
        (void)platform::WriteConsole("The last changes of the settings are lost: the disk takes nothing.\n", 1000);
    }
    log_.Log(kLogDebug, "Save State completed");
    OnStateSaved();

    log_.Log(kLogDebug, "OnShutdown");
    OnShutdown();
    log_.Log(kLogDebug, "OnShutdown done");
    DestroyTree();
    if (config_) {
        log_.Log(kLogDebug, "Destroy NfCfg");
        config_->DestroyNfCfg();
        config_.reset();
    }
    OnAfterQuit();

    const std::string end = FormatString("%s version %s - NfProcBase shutdown completed",
                                         setup_.productName.GetLongestText().c_str(), setup_.version.c_str());
    LogToAll(logMgr_.get(), kLogInfo, "%s.", end.c_str());
    WakeLogMgr(logMgr_.get());
    setupDone_ = false;
    DebugPrintf("%s!\n", end.c_str());
}

void CNfProcBase::DestroyTree() {
    if (http_) {
        log_.Log(kLogDebug, "HttpQuit");
        const CTimedOperationGuard guard("HttpQuit", 5000, 10000);
        http_->Stop();
        pages_->access.ForgetHttp();
        log_.Log(kLogDebug, "HttpQuit done");
    }
    if (pages_) pages_->systemInfo.Stop();
    if (builder_) {
        log_.Log(kLogDebug, "pNf->Destroy");
        config_->SetMainBuilder(nullptr);
        builder_->Destroy();
        log_.Log(kLogDebug, "delete pNf");
        builder_.reset();
    }
    if (pages_) pages_->status.Stop();
    pages_.reset();
    http_.reset();
}

// --- First phase -----------------------------------------------------------------------------------------------------

// Called by a visitor's request too, on the utility timers' thread, so it waits for no thread.
void CNfProcBase::PrimeKill() {
    SignalEnd();
    EndAllThreads();
    log_.Log(kLogDebug, "PrimeKill done");
}

void CNfProcBase::SignalEnd() {
    log_.Log(kLogDebug, "ProcBase PrimeKill initiated, setting logging to synchronous");
    SetLogSynchronous(logMgr_.get(), true);
    log_.Log(kLogDebug, "PrimeKill");
    SuspendUtilityTimers();
    if (pages_) pages_->systemInfo.Wake();
    if (http_) {
        log_.Log(kLogDebug, "PrimeKill NfHttp");
        http_->PrimeKill();
    }
    OnPrimeKill();
    if (builder_) builder_->PrimeKill();
}

// The freeze watchdog's own thread is among them, yet it has to guard the rest of the way.
void CNfProcBase::EndAllThreads() {
    const bool isGuarded = GetFreezeTerminate().IsRunning();
    PrimeKillAllThreads();
    if (!isGuarded) return;
    GetFreezeTerminate().Stop();
    StartFreezeWatchdog();
}

void CNfProcBase::StopAudioInTime() {
    log_.Log(kLogDebug, "StopAudio");
    const auto stop = [this] {
        if (!ProductStopAudio()) StopAudio();
    };
    const auto limitMs = static_cast<uint32_t>(setup_.audioWatchdogStopMs);
    if (!RunWithin(limitMs, stop)) ForceTerminate("Audio watchdog stalled");
}

// --- Forced ends -----------------------------------------------------------------------------------------------------

// What hangs may have locked the tree.
void CNfProcBase::SaveStateInTime() {
    constexpr uint32_t kLimitMs = 3000;
    RunWithin(kLimitMs, [this] { (void)SaveState(); });
}

void CNfProcBase::ForceTerminate(const char* reason) {
    log_.Log(kLogDebug, "FORCE TERMINATE: %s", reason);
    DebugPrintf("FORCE TERMINATE: %s\n", reason);
    OnForceTerminate();
    SaveStateInTime();
    RunWithin(1000, [this] {
        if (logMgr_) logMgr_->Flush();
    });
    platform::EndProcess(kForcedEndStatus);
}

void CNfProcBase::OnTerminate() {
    log_.Log(kLogAlert, "FreezeTerminate callback OnTerminate");
    OnFreezeTerminate();
    SaveStateInTime();
    if (!startedByService_) RelaunchExe();
}

void CNfProcBase::StopForUpdate() {
    GetFreezeTerminate().Wake();
    if (!ProductStopAudio()) StopAudio();
    GetFreezeTerminate().Stop();
}

void CNfProcBase::ResetState() {
    isAsleep_ = false;
    quitInProgress_ = false;
    isInProcessRestart_ = false;
    restartDueTick_ = 0;
    audioStalls_ = 0;
    lastSecondTick_ = secondCount_ = 0;
    uptime_.Reset();
    globalGrayCondition_ = {};
    SetLogSynchronous(logMgr_.get(), false);
}
