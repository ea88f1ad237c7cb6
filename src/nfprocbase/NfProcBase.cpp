#include "nfprocbase/NfProcBase.h"

#include "audiointerface/DetectBufSize.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/audio/resamplers/FifoResampler.h"
#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/OwnPorts.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfprocbase/NfPbUpkeep.h"
#include "nfprocbase/backup/FileExchange.h"
#include "nfprocbase/config/NfPbConfigAudio.h"
#include "nfprocbase/config/NfPbMetaConfig.h"
#include "nfprocbase/life/Commands.h"
#include "nfprocbase/logs/SystemLog.h"
#include "nfprocbase/recovery/NfPbRecovery.h"
#include "nfprocbase/remote/NfPbRemoteControl.h"
#include "nfprocbase/start/HomePlace.h"
#include "nfprocbase/start/StartSteps.h"
#include "nfprocbase/time/NfProcBaseTimeDate.h"
#include "platform/system/ServiceLink.h"
#include "platform/text/Console.h"
#include "platform/threads/Thread.h"

namespace {

std::atomic<CNfProcBase*> theProcBase{nullptr};

}  // namespace

CNfProcBase::CNfProcBase()
    : upkeepCalls_{.saveState = [this] { (void)SaveState(); },
                   .holdSaving =
                       [this](bool isHeld) {
                           if (config_) config_->DisableStateSaving(isHeld);
                       },
                   .forgetStartTimes = [this] { startTimes_.Forget(); },
                   .restart = [this] { RestartOnPurpose(); },
                   .handUpdateToWatchdog = [this] { return HandUpdateToWatchdog(); },
                   .getUnsavedText =
                       [this](const std::string& name) {
                           const CGrabSimpleMutex guard(&saveLock_, "getUnsavedText");
                           return config_ ? config_->GetUnsavedText(name) : std::nullopt;
                       }},
      power_(process_, *this, logs_,
             {.onSleep = [this] { EnterSleep(); },
              .onWake = [this] { LeaveSleep(); },
              .onPowerOff = [this](bool isComing) { SignalShutdown(isComing); }}),
      sleepWatch_([this](bool isGoingToSleep) { power_.OnComputerSleep(isGoingToSleep); }),
      visitors_(process_, *this,
                {.blockConfigSaving = [this] { config_->BlockConfigSaving(); },
                 .stopWork = [this] { PrimeKill(); },
                 .onHalt = [this] { timers_.SuspendUtilityTimers(); }}),
      timers_(*this, {.onTick = [this](int intervalMs) { OnTick(intervalMs); },
                      .onSlowTick = [this](bool isFirst) { OnSlowTick(isFirst); }}),
      freezeGuard_(
          process_, logs_, [this] { (void)SaveState(); }, [this] { processorCard_.BypassNow(); }) {
    for (const PipelineInterfaceClass& interfaceClass : kPipelineClasses) {
        pipelineDevices_.push_back(OpenPipelineDevice(interfaceClass));
    }
    process_.setup = &setup_;
    process_.hooks = this;
    process_.log = &logs_.startup;
    theProcBase = this;
}

CNfProcBase::~CNfProcBase() {
    GetLog().Log(kLogDebug, "-------------------- Procbase Destructor -------------------");
    theProcBase = nullptr;
}

CNfProcBase* CNfProcBase::Get() {
    return theProcBase;
}

int CNfProcBase::GetCfgInt(const char* key, int defaultValue) const {
    return config_ ? config_->GetCfgInt(key, defaultValue) : defaultValue;
}

std::string CNfProcBase::GetCfgString(const char* key, const std::string& defaultText) const {
    return config_ ? config_->GetCfgString(key, defaultText) : defaultText;
}

int CNfProcBase::ReadMasterIniInt(const char* key, int defaultValue) const {
    return ReadIniInt(defaultValue, GetMasterIniSection(), key);
}

std::string CNfProcBase::ReadMasterIniString(const char* key, const std::string& defaultText) const {
    return ReadIniString(defaultText, GetMasterIniSection(), key);
}

std::string CNfProcBase::GetProgramBaseName() {
    return ProgramBaseName(platform::ProgramPath());
}

bool CNfProcBase::IsUptimeAtLeast(uint32_t ms, uint32_t& remainingMs) {
    return uptime_.IsAtLeast(platform::TickCount(), ms, remainingMs);
}

// --- Entries ---------------------------------------------------------------------------------------------------------

int CNfProcBase::ServiceCmdLineMain(const std::vector<std::string>& arguments) {
    process_.commandLine = JoinCommandLine(arguments);
    if (const auto result = HandleCommandLine(process_.commandLine)) return *result;
    if (HasOption(process_.commandLine, "zipscript")) {
        return CallSetupProcBase() ? RunZipScript(process_) : kSetupFailed;
    }
    if (HasOption(process_.commandLine, "primekill_running_instance")) return EntryPointInternal();
    return Dispatch(arguments);
}

std::optional<int> CNfProcBase::HandleCommandLine(const std::string& commandLine) {
    if (audiointerface::RunBufferSizeProbe(commandLine)) return kOk;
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
    process_.startedByService = true;
    CrashReportSettings settings = GetCrashReportSettings();
    settings.openReport = false;
    SetCrashReportSettings(settings);
    return EntryPointRecovery(process_.commandLine);
}

int CNfProcBase::EntryPointRecovery(const std::string& commandLine) {
    if (const auto result = HandleCommandLine(commandLine)) return *result;
    logs_.Configure();
    GetLog().Log(kLogDebug, "-------------------- Procbase EntryPoint -------------------");
    process_.commandLine = commandLine;
    GetLog().Log(kLogDebug, "Trying EntryPointInternal");
    int result = EntryPointInternal();
    GetLog().Log(kLogDebug, "Post EntryPointInternal");
    if (result > 0 && IsRecoveryAllowed() && life_.Get() != State::LockedOut) {
        const std::string text = FormatString("RECOVERY MODE: EntryPointInternal returned %i", result);
        GetLog().Log(kLogDebug, "%s", text.c_str());
        platform::WriteConsole(text + "\n", platform::ConsoleStream::Output);
        if (config_) AbandonStart();
        result = EntryPointInternal();
    }
    return result;
}

int CNfProcBase::EntryPointInternal() {
    SetDeadlockMonitoring(true);
    if (const int waitMs = GetOptionInt(process_.commandLine, "wait", 0); waitMs > 0) {
        platform::SleepMs(static_cast<uint32_t>(waitMs));
    }
    int result = kOk;
    do {
        if (!RunGuarded([&] { result = RunPass(); })) {
            GetLog().Log(kLogError, "ExceptionOccured");
            AbandonStart();
            result = kInitFailed;
        }
        if (builder_ && !IsStartedByService()) RunAsApplication();  // idle: Corvex runs as a service
    } while (life_.Get() == State::Restarting);
    return result;
}

bool CNfProcBase::CheckNotRunning(bool isInstalling) {
    if (!CallSetupProcBase()) {
        SetError();
        platform::WriteStandardOutput("Internal error: Unable to initialize internal data structures\n");
        SetNormal();
        return false;
    }
    FindPlace(process_);
    if (instanceLock_.TryAcquireUNM()) {
        instanceLock_.Release();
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

// --- Start -----------------------------------------------------------------------------------------------------------

int CNfProcBase::RunPass() {
    const auto hasOption = [this](const char* name) { return HasOption(process_.commandLine, name); };
    ResetState();
    InvalidateAdapterList();
    logs_.LogStep("EPI: CallSetupProcBase");
    if (!CallSetupProcBase()) return kSetupFailed;
    if (hasOption("identify")) {
        WriteIdentity(process_);
        return kOk;
    }
    logs_.LogBanner();
    if (hasOption("console")) logs_.OpenConsoleWindow();
    if (ReadMasterIniInt("placeholder", 0) == 0) WriteIniInt(1, GetMasterIniSection(), "placeholder");

    logs_.LogStep("EPI: InitHomeDir");
    FindPlace(process_);
    if (hasOption("primekill_running_instance")) {
        PrimeKillRunningInstance(process_);
        return kOk;
    }
    if (UndoInterruptedExchange(GetHomeFolder())) GetLog().Log(kLogWarning, "A restore was cut off, and is undone");
    PreInitTimeDate();
    logs_.OpenFolder();
    CFifoResampler::SetQualityOverrides(ReadMasterIniInt("SrcQuality", CFifoResampler::kNoOverride),
                                        ReadMasterIniInt("SrcQualityMPX", CFifoResampler::kNoOverride));
    GetLog().Log(kLogInfo, "Program: %s", platform::ProgramPath().c_str());
    InitCrashReports(process_);
    if (CheckRecoveryMode()) return EnterRecoveryMode();
    PostBootWait(process_, *this);
    OnConfigOptionsFile(process_.GetConfigOptionsPath(), process_.GetConfigOptionsSection());
    InitHostInfo(process_);

    logs_.LogStep("EPI: Create VPM");
    config_ = std::make_unique<CNfPbConfig>(process_, audio_, *this);
    const platform::HeldKeys keys = ReadStartKeys(process_);
    bool forcesConfigMode = keys.control;
    if (setup_.metaConfigEnabled) {
        if (const auto result = LoadMetaConfig(keys, forcesConfigMode)) return *result;
    }
    logs_.LogStep("EPI: CreateNfCfg");
    const bool hasOptions = config_->CreateNfCfg();
    const bool wantsConfigMode = hasOption("config") || !hasOptions || forcesConfigMode;
    if (!instanceLock_.AcquireUNM()) {
        life_.Enter(State::LockedOut);
        DisableStateSaving();
        return kNotStarted;
    }
    if (wantsConfigMode && setup_.configModeAllowed) return kNotStarted;

    EnterRunMode();
    logs_.LogStep("EPI: ProcBaseInit");
    if (!ProcBaseInit()) return kInitFailed;
    life_.Enter(State::Running);
    ConnectWatchdog();
    if (!IsStartedByService()) GetEventLog().Log(kLogInfo, "Init Complete");
    return kOk;
}

void CNfProcBase::ResetState() {
    life_.EnterNextStart();
    power_.Reset();
    uptime_.Reset();
    globalGrayCondition_ = {};
    SetLogSynchronous(logs_.GetManager(), false);
}

bool CNfProcBase::CallSetupProcBase() {
    if (!setupResult_.has_value()) setupResult_ = SetupProcBase(setup_);
    return *setupResult_;
}

void CNfProcBase::PreInitTimeDate() {
    PreInitTimeDateRecord record{.settingsFile = process_.GetFilePath(setup_.settingsCategory + ".ini")};
    if (life_.Get() == State::Recovery || !GetPreInitTimeDate(record)) return;
    timeDate_ = std::make_unique<CNfProcBaseTimeDate>(GetLog(), CNfProcBaseTimeDate::Machine{});
    timeDate_->PreInit(record);
}

// In a console somebody is watching, and is better served by the error.
bool CNfProcBase::IsRecoveryAllowed() const {
    return setup_.recoveryAllowed && IsStartedByService() && !IsCommandLineTest();
}

bool CNfProcBase::CheckRecoveryMode() {
    using Verdict = CNfPbStartTimes::Verdict;
    if (life_.Get() == State::Recovery) return true;  // the last start has failed
    if (!IsRecoveryAllowed()) return false;
    const Verdict verdict = startTimes_.NoteStart(platform::FileTimeNow());
    if (verdict == Verdict::Normal) return false;
    isRecoveryForced_ = verdict == Verdict::Forced;
    logs_.LogStep(verdict == Verdict::Forced ? "RECOVERY MODE: force_recovery set"
                                             : "RECOVERY MODE: restarting too rapidly");
    life_.Enter(State::Recovery);
    return true;
}

int CNfProcBase::EnterRecoveryMode() {
    if (!instanceLock_.AcquireUNM()) {
        life_.Enter(State::LockedOut);
        return kNotStarted;
    }
    InitHostInfo(process_);
    std::string state =
        FormatString("Recovery mode: no audio. To end it, choose \"Cancel recovery\" in the remote interface (port %i)",
                     setup_.remotePort);
    if (!isRecoveryForced_) AppendFormat(state, ", or restart the service after %i s", setup_.recoverySeconds);
    GetEventLog().Log(kLogAlert, "%s", state.c_str());
    recovery_ = std::make_unique<CNfPbRecovery>(process_, upkeepCalls_);
    recovery_->EnterRecoveryMode(CNfPbPages::MakeProductInfo(process_));
    ConnectWatchdog();
    platform::NotifyServiceManager("STATUS=" + state);
    logs_.Flush();
    return kOk;
}

// What differs between a service, a run in a console and an application.
void CNfProcBase::EnterRunMode() {
    const bool isService = IsStartedByService();
    (void)platform::LockProcessMemory();  // an audio thread must not wait for a page that was swapped out
    if (ReadMasterIniInt("debug_console", 0) != 0) {
        if (IsCommandLineTest()) {
            SetDebugPrintStdout(true);
        } else if (!isService) {
            logs_.OpenConsoleWindow();
        }
    }
    if (isService && GetCfgInt("svc_realtime_prio", 0) != 0 && !platform::MakeRealtimeProcess()) {
        GetLog().Log(kLogWarning, "The service may not run with real-time priority");
    }
    const char* const mode = IsCommandLineTest() ? "command line" : isService ? "service" : "app";
    GetEventLog().Log(kLogInfo, "%s %s starting up as %s", setup_.productName.GetLongestText().c_str(),
                      setup_.version.c_str(), mode);
}

bool CNfProcBase::ProcBaseInit() {
    if (!BuildTree()) {
        AbandonStart();
        return false;
    }
    logs_.LogStep("PBI: StartAudio");
    if (!ProductStartAudio() && IsAudioStartAllowed()) StartAudio();
    visitors_.Open();
    logs_.LogStep("PBI: StartTimers");
    if (UsesUtilityTimers()) timers_.StartUtilityTimers();
    OnStartTimers(*builder_);
    if (GetCfgInt("remote_ask_local", 0) != 0) pages_->access.DemandPassword();
    upkeep_->Start(*builder_, *config_->GetBuilder(), GetHttp());
    remote_->Start(*builder_, *config_, pages_->access.GetPasswords());
    pages_->InitHttp(*builder_);
    if (setup_.freezeWatchdog) {
        logs_.LogStep("PBI: Starting FreezeTerminate");
        freezeGuard_.Start();
    }
    logs_.LogStep("PBI: done");
    OnProcBaseInitDone();
    sleepWatch_.Start();
    return true;
}

// Declares the engine's tree and loads its settings.
bool CNfProcBase::BuildTree() {
    // Blocks of the tree open ports, too, some of which the operators of all levels choose.
    SetOwnPorts({{GetCfgInt("remote_port", setup_.remotePort), "the remote link"},
                 {GetCfgInt("config_remote_port", setup_.configRemotePort), "the configuration"},
                 {GetCfgInt("http_port", setup_.httpPort), "the web pages"}});
    builder_ = std::make_unique<CNfBuilder>();
    if (setup_.remotePort != 0) logs_.LogStep("PBI: NewTcpServer");
    if (setup_.configRemotePort != 0) logs_.LogStep("PBI: NewConfigTcpServer");
    remote_ = std::make_unique<CNfPbRemoteControl>(process_, logs_);
    pages_ = std::make_unique<CNfPbPages>(
        process_, logs_, *remote_, *this,
        CNfPbPages::Callbacks{.isAudioExpected = [this] { return IsAudioExpected(); },
                              .isAudioRunning = [this] { return IsAudioRunning(); },
                              .isSavingRefused = [this] { return config_->IsSavingRefused(); }});
    pages_->SetUpProductInfo(*builder_);
    CreateUpkeep();
    const std::string settingsName = process_.uniqueName + " - " + setup_.settingsCategory + ".ini";
    builder_->primaryFile = config_->OpenSettingsFile(settingsName, false);
    builder_->primaryFile->Load();
    config_->OpenGuiSettingsFile(builder_->GetProductInfo());
    config_->SetMainBuilder(builder_.get());

    pages_->StartStatus();
    routings_ = std::make_unique<CNfPbRoutings>();
    for (CNfPbAudioList* const list : GetAudioLists()) {
        OnStatusInit(*builder_, *list);
        routings_->Add(*builder_, *list);
    }
    if (setup_.httpPort != 0) pages_->CreateHttp(GetCfgInt("http_port", setup_.httpPort));

    logs_.LogStep("PBI: OnInitFramework");
    std::string errorText;
    if (!OnInitFramework(*builder_, errorText)) {
        GetLog().Log(kLogError, "OnInitFramework error: %s", errorText.c_str());
        return false;
    }
    logs_.LogStep("PBI: OnInitFramework done.");
    if (setup_.createQm424Card) logs_.LogStep("PBI: CreateQM424");
    processorCard_.StartProcessorCard(*builder_);
    ApplyGlobalGrayCondition();
    builder_->logClient = &GetLog();
    logs_.LogStep("PBI: PreFinalize");
    PreFinalize(*builder_);
    logs_.LogStep("PBI: Finalize");
    builder_->usesVisualisation = UsesVisTimer();
    builder_->Finalize();
    pages_->ApplyAccessFiles(*builder_);
    logs_.LogStep("PBI: PostFinalize");
    PostFinalize(*builder_);
    uptime_.Start(platform::TickCount());
    OnFinalized();
    return true;
}

void CNfProcBase::CreateUpkeep() {
    constexpr int kRestartDelayMs = 500;
    const CNfPbDevUpload::Setup devUpload{.restartSoon = [this] {
        startTimes_.Forget();
        ScheduleExeRestart(kRestartDelayMs);
    }};
    upkeep_ = std::make_unique<CNfPbUpkeep>(process_, remote_->GetServer(), upkeepCalls_, devUpload);
    GetSystemInfo().declareLogDownload = [this](CNfBuilder& tree) { upkeep_->DeclareLogDownload(tree); };
    GetSystemInfo().updateMediumPath = CNfPbUserSaveConfig::GetUserMedia().path;
}

void CNfProcBase::CreateTimeDate(TimeDateInitRecord options) {
    options.restartComputer = [this] { DoSaveConfigAndShutdown(true, true); };
    options.onClockJump = [this] { OnTimeDateEvent(); };
    if (!timeDate_) timeDate_ = std::make_unique<CNfProcBaseTimeDate>(GetLog(), CNfProcBaseTimeDate::Machine{});
    timeDate_->Init(*builder_, options);
}

std::unique_ptr<CNfParameter> CNfProcBase::CreateApplyConfigParameter() {
    auto button = NfMakeParameter({.key = "apply_config",
                                   .title = "Apply Config",
                                   .control = nfcommand,
                                   .type = nfnodata,
                                   .id = NfPbCommand::ApplyConfig},
                                  this);
    button->confirmMode = kNfConfirmAlways;
    button->confirmText = "The engine restarts with these settings.\nAudio stops for a moment.";
    return button;
}

void CNfProcBase::ApplyGlobalGrayCondition() {
    const auto& [op, source, value, expression, sourceIndex] = globalGrayCondition_;
    if (!source) return;
    for (int i = 0; i < builder_->GetParameterCount(); ++i) {
        CNfParameter* const parameter = builder_->GetParameter(i);
        if (!parameter || parameter == source) continue;
        // A placeholder is a text here, but the GUI makes a button of it, such as the one that restores a backup.
        if (parameter->controlType != nftext || parameter->key.starts_with("placeholder_")) {
            parameter->AddAutoGrayCondition(op, source, value);
        }
    }
}

void CNfProcBase::ConnectWatchdog() {
    rackmount_.Connect(nullptr);
    if (rackmount_.IsWatchdogFound()) ServeWindowsWhileWaiting();
}

// --- Running ---------------------------------------------------------------------------------------------------------

// The activity texts name the step in the freeze watchdog's report.
void CNfProcBase::OnTick(int intervalMs) {
    if (!pages_) return;  // meta-configuration mode
    pages_->status.Update(intervalMs);
    const uint32_t now = platform::TickCount();
    switch (intervalMs) {
        case 100:
            SetThreadActivity("NFPB OMTI 100.1 QMK");
            processorCard_.Maintain();
            if (config_ && config_->GetBuilder())
                FeedIdleConfigAudio(*config_->GetBuilder(), GetAudioLists(), intervalMs);
            break;
        case 250:
            SetThreadActivity("NFPB OMTI 250.2");
            visitors_.UpdateIPC();
            forcedFaults_.OnMaintenanceTimer(now);
            power_.RestartWhenDue(now);
            break;
        case 500:
            SetThreadActivity("NFPB OMTI 500.1");
            audio_.OnTimer500();
            break;
        case 1000:
            SetThreadActivity("NFPB OMTI 1000.1");
            if (audio_.CheckAudioWatchdog(now)) ForceTerminate("AudioWatchdog stalled");
            SetThreadActivity("NFPB OMTI 1000.6");
            audio_.OnTimer1000();
            break;
        case 2000:
            upkeep_->RefreshNetworks();
            SetThreadActivity("NFPB OMTI 2000.3");
            if (const int milestone = uptime_.CheckMilestone(now)) pages_->LogUptime(milestone);
            SetThreadActivity("NFPB OMTI 2000.4");
            if (setup_.crashRelaunch && !IsStartedByService()) PrepareCrashRelaunch();
            break;
        default:
            break;
    }
}

void CNfProcBase::OnSlowTick(bool isFirst) {
    if (!pages_) return;
    (void)config_->FlushConfig(false);  // tries again by itself
    if (!config_->IsSavingDisabled()) upkeep_->OnSlowTick();
    if (isFirst) LogSystemInfo(GetLog());
    uint32_t remainingMs = 0;
    if (IsUptimeAtLeast(1000U * setup_.recoverySeconds, remainingMs)) startTimes_.EndTrial();
}

void CNfProcBase::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                      void* /*data*/) {
    if (!parameter) {
        forcedFaults_.OnNotification(platform::TickCount());
        return;
    }
    if (kind != NfKind::Command) return;
    switch (parameter->callbackId) {
        case NfPbCommand::ApplyConfig:
            if (SaveState()) RestartOnPurpose();  // else it would come back with the old settings
            break;
        case NfPbCommand::ForceRecovery:
            if (!IsRecoveryAllowed()) break;
            DisableStateSaving();
            startTimes_.ForceRecovery();
            DoRestart();
            break;
        case NfPbCommand::DevUpdate:
            startTimes_.Forget();
            RunDevUpdate(process_);
            break;
        case NfPbCommand::ForceCrashGui:
            GetLog().Log(kLogAlert, "pxForceCrashGUI command issued");
            break;
        // Idle: no program has a button for these.
        case NfPbCommand::Sleep:
            PowerSleep();
            break;
        case NfPbCommand::Wake:
            PowerWake();
            break;
        case NfPbCommand::ApplyMetaConfig:
            DoApplyMetaConfigAndRestart();
            break;
        default:
            forcedFaults_.Run(parameter->callbackId, GetLog());
            break;
    }
}

// --- Saving, restart and power ---------------------------------------------------------------------------------------

bool CNfProcBase::SaveState() {
    const CGrabSimpleMutex guard(&saveLock_, "SaveState");
    if (!config_ || config_->IsSavingDisabled()) return true;
    GetLog().Log(kLogDebug, "Saving State...");
    if (metaConfig_ && setup_.tolerateInvalidMetaConfig) metaConfig_->SaveState();
    if (config_->FlushConfig(true)) return true;
    GetLog().Log(kLogError, "Settings could not be written to the disk");
    return false;
}

void CNfProcBase::DisableStateSaving() {
    const CGrabSimpleMutex guard(&saveLock_, "DisableStateSaving");
    if (config_) config_->DisableStateSaving();
}

void CNfProcBase::DoRestart() {
    (void)SaveState();
    DoRestartWithoutSave();
}

void CNfProcBase::RestartOnPurpose() {
    startTimes_.Forget();
    DoRestartWithoutSave();
    if (IsCommandLineTest()) RestartService();  // in a console the program starts itself again
}

void CNfProcBase::DoSaveConfigAndShutdown(bool restart, bool force) {
    GetLog().Log(kLogInfo, "DoSaveConfigAndShutdown restart=%i force=%i", restart, force);
    (void)SaveState();
    PowerOff(restart, force);
}

void CNfProcBase::SignalShutdown(bool isComing) {
    CNfParameter* const signal = pages_ ? pages_->systemInfo.GetShutdownSignal() : nullptr;
    if (signal) signal->SetValue(this, isComing ? 1 : 0);
}

// A watchdog that has started another program would wait for the end of that one.
bool CNfProcBase::HandUpdateToWatchdog() {
    if (!rackmount_.IsSupervised()) return false;
    GetLog().Log(kLogNotice, "Software update: handed to the watchdog");
    rackmount_.SendWatchdogCommand(CNfRackmount::Command::RunRemoteUpdater);
    RequestStop();
    return true;
}

int CNfProcBase::OnServicePowerEvent(int event) {
    power_.OnPowerEvent(event);
    return 0;
}

void CNfProcBase::EnterSleep() {
    if (pages_) pages_->status.SetState("Sleep");
    StopAudio();
    if (builder_) builder_->PrepareSleep();
}

void CNfProcBase::LeaveSleep() {
    if (pages_) pages_->status.SetState("On");
    if (IsAudioStartAllowed()) StartAudio();
    if (builder_) builder_->Resume();
}

// --- End -------------------------------------------------------------------------------------------------------------

void CNfProcBase::ServiceQuit() {
    if (recovery_) {
        GetLog().Log(kLogDebug, "delete RecoveryRemoteBackup object");
        recovery_.reset();
        LogEnd();
    }
    if (!config_) return;  // nothing was built, or a failed start has cleaned up after itself
    GetLog().Log(kLogDebug, "CNfProcBase::ServiceQuit()");
    if (builder_) startTimes_.EndTrial();
    life_.Enter(State::Ending);
    ProcBaseQuit();
    GetLog().Log(kLogDebug, "CNfProcBase::ServiceQuit() returning");
}

void CNfProcBase::OnStopOverdue() {
    freezeGuard_.LeaveHungStop();
}

void CNfProcBase::AbandonStart() {
    life_.Enter(IsRecoveryAllowed() ? State::Failed : State::Ending);
    DisableStateSaving();  // half a tree would overwrite the settings of the whole one
    ProcBaseQuit();
}

// Nothing new comes in, everything is saved, then audio, servers and blocks stop, whatever hangs.
void CNfProcBase::ProcBaseQuit() {
    CLogMgrClient& log = GetLog();
    log.Log(kLogDebug, "ProcBaseQuit called");
    DebugPrintf("ProcBaseQuit called!\n");
    OnBeforeQuit();
    WakeLogMgr(logs_.GetManager());
    const CTimedOperationGuard guard("ProcBaseShutdown", 15000, 120000);

    // Saved before anything that may hang, and again behind it: what stops may still have changed something.
    RequestStopOfBlocks();
    if (config_) config_->BeginQuit();
    (void)SaveState();
    sleepWatch_.Stop();
    log.Log(kLogDebug, "StopAudio");
    const auto stopLimitMs = static_cast<uint32_t>(setup_.audioWatchdogStopMs);
    if (!RunWithin(stopLimitMs, [this] { StopAllAudio(); })) ForceTerminate("Audio watchdog stalled");
    if (!life_.IsFollowedByStart()) freezeGuard_.EndAllThreads();
    log.Log(kLogDebug, "PrimeKill done");
    log.Log(kLogDebug, "StopMaintenanceTimers");
    timers_.StopMaintenanceTimers();
    log.Log(kLogDebug, "DestroyGui");
    processorCard_.Stop();
    visitors_.Close();
    if (remote_) remote_->Stop();
    if (upkeep_) upkeep_->Stop();
    if (timeDate_) timeDate_->Stop();

    if (builder_) builder_->Stop();
    if (!SaveState()) {
        // The logs lie on the same disk.
        platform::WriteConsole("The last changes of the settings are lost: the disk takes nothing.\n");
    }
    log.Log(kLogDebug, "Save State completed");
    OnStateSaved();
    DisableStateSaving();  // a stop that takes too long would save once more, from what is being destroyed

    audio_.DetachDeviceClients();
    if (routings_) routings_->Stop();
    log.Log(kLogDebug, "OnShutdown");
    OnShutdown();
    log.Log(kLogDebug, "OnShutdown done");
    DestroyTree();
    metaConfig_.reset();
    if (config_) {
        log.Log(kLogDebug, "Destroy NfCfg");
        config_->DestroyNfCfg();
        const CGrabSimpleMutex guard(&saveLock_, "ProcBaseQuit");
        config_.reset();
    }
    OnAfterQuit();

    LogEnd();
    setupResult_.reset();
    if (!life_.IsFollowedByStart()) life_.Enter(State::Down);
}

void CNfProcBase::LogEnd() {
    const std::string end = FormatString("%s version %s - NfProcBase shutdown completed",
                                         setup_.productName.GetLongestText().c_str(), setup_.version.c_str());
    LogToAll(logs_.GetManager(), kLogInfo, "%s.", end.c_str());
    WakeLogMgr(logs_.GetManager());
    DebugPrintf("%s!\n", end.c_str());
}

// A visitor's request: the work stops and the process stays. On the timers' thread, so it waits for no thread of the
// host.
void CNfProcBase::PrimeKill() {
    RequestStopOfBlocks();
    freezeGuard_.EndAllThreads();
    GetLog().Log(kLogDebug, "PrimeKill done");
    if (!KeepDevicesOnPrimeKill()) StopAllAudio();
}

// Tells every block that the end has begun, and waits for none.
void CNfProcBase::RequestStopOfBlocks() {
    GetLog().Log(kLogDebug, "ProcBase PrimeKill initiated, setting logging to synchronous");
    SetLogSynchronous(logs_.GetManager(), true);
    GetLog().Log(kLogDebug, "PrimeKill");
    timers_.SuspendUtilityTimers();
    if (routings_) routings_->RequestStop();
    if (remote_) remote_->RequestStop();
    if (pages_) pages_->RequestStop();
    if (upkeep_) upkeep_->RequestStop();
    OnPrimeKill();
    if (builder_) builder_->PrimeKill();
}

void CNfProcBase::StopAllAudio() {
    if (!ProductStopAudio()) StopAudio();
}

void CNfProcBase::StopForUpdate() {
    GetFreezeTerminate().Wake();
    StopAllAudio();
    processorCard_.StopForUpdate();
    GetFreezeTerminate().Stop();
}

void CNfProcBase::DestroyTree() {
    if (pages_) pages_->Stop();
    if (builder_) {
        GetLog().Log(kLogDebug, "pNf->Destroy");
        config_->SetMainBuilder(nullptr);
        builder_->Destroy();
        GetLog().Log(kLogDebug, "delete pNf");
        builder_.reset();
    }
    timeDate_.reset();
    if (upkeep_) {
        GetLog().Log(kLogDebug, "delete DevUpdate");
        upkeep_.reset();
        GetLog().Log(kLogDebug, "delete DevUpdate done");
    }
    routings_.reset();
    pages_.reset();
    if (remote_) {
        remote_.reset();
        GetLog().Log(kLogDebug, "pNfTcpServer deleted");
        GetLog().Log(kLogDebug, "pNfConfigTcpServer deleted");
    }
}
