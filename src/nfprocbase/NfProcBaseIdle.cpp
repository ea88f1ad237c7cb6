#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/config/NfPbMetaConfig.h"
#include "nfprocbase/life/Commands.h"
#include "nfprocbase/life/NfPbMessageLoop.h"
#include "platform/system/HeldKeys.h"
#include "platform/threads/Clock.h"

// Idle: what CNfProcBase has for programs that are no service, and for those with a meta configuration. There are none.

// --- Application -----------------------------------------------------------------------------------------------------

void CNfProcBase::RunAsApplication() {
    using End = CNfPbMessageLoop::End;
    const End end = CNfPbMessageLoop(process_, *this).Run();
    ForceQuit(end == End::RestartInProcess ? State::Restarting : State::Ending);
    if (end != End::Relaunch) return;
    platform::SleepMs(static_cast<uint32_t>(setup_.restartDelayMs));
    if (!RelaunchExe()) GetLog().Log(kLogError, "The program could not be started again");
}

void CNfProcBase::ForceQuit(State end) {
    if (!life_.IsUp()) {
        GetLog().Log(kLogDebug, "EPI: Ignoring ForceQuit");
        return;
    }
    life_.Enter(end);
    GetLog().Log(kLogDebug, "EPI: ProcBaseQuit");
    ProcBaseQuit();
    if (!IsStartedByService()) rackmount_.SendWatchdogCommand(CNfRackmount::Command::EndNotice);
    instanceLock_.Release();
    GetLog().Log(kLogDebug, "UNM released");
}

// --- Meta configuration ----------------------------------------------------------------------------------------------

// A result ends the start.
std::optional<int> CNfProcBase::LoadMetaConfig(const platform::HeldKeys& keys, bool& forcesConfigMode) {
    metaConfig_ = std::make_unique<CNfPbMetaConfig>(process_, *config_);
    const bool isValid = metaConfig_->CreateMetaCfg();
    if (!isValid) forcesConfigMode = true;
    OnMetaConfig();
    const bool isAskedFor = HasOption(process_.commandLine, "metaconfig") || (keys.control && keys.alt);
    if (!isAskedFor && (isValid || setup_.tolerateInvalidMetaConfig)) return std::nullopt;
    return IsStartedByService() ? kNeedsMetaConfig : RunMetaConfigGui();
}

int CNfProcBase::RunMetaConfigGui() {
    config_->OpenSettingsFile(GetUniqueName() + " - MetaCfgGui.ini", false)->Load();
    if (UsesUtilityTimers()) timers_.StartUtilityTimers();
    (void)CNfPbMessageLoop(process_, *this).Run();
    metaConfig_->SaveState();
    ForceQuit(State::Ending);
    return kOk;
}

std::unique_ptr<CNfParameter> CNfProcBase::CreateApplyMetaConfigParameter() {
    auto button = CreateApplyConfigParameter();
    button->key = "apply_metaconfig";
    button->title = MakeTitle("Apply Meta Config");
    button->callbackId = NfPbCommand::ApplyMetaConfig;
    button->confirmMode = 0;
    return button;
}

void CNfProcBase::DoApplyMetaConfigAndRestart() {
    GetLog().Log(kLogInfo, "DoApplyMetaConfigAndRestart");
    if (metaConfig_) metaConfig_->SaveState();
    (void)SaveState();
    RestartOnPurpose();
}
