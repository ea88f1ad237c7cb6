#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "newframeworklib/appliance/NfRackmount.h"
#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfprocbase/NfPbPages.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/audio/NfPbAudioCallback.h"
#include "nfprocbase/audio/NfPbAudioDevices.h"
#include "nfprocbase/audio/routing/NfPbRoutings.h"
#include "nfprocbase/cards/NfPbProcessorCard.h"
#include "nfprocbase/config/NfPbConfig.h"
#include "nfprocbase/life/ForcedFaults.h"
#include "nfprocbase/life/NfPbFreezeGuard.h"
#include "nfprocbase/life/NfPbLife.h"
#include "nfprocbase/life/NfPbPower.h"
#include "nfprocbase/life/NfPbSleepWatch.h"
#include "nfprocbase/life/NfPbTimers.h"
#include "nfprocbase/life/NfPbUpkeepCalls.h"
#include "nfprocbase/life/NfPbVisitors.h"
#include "nfprocbase/life/Uptime.h"
#include "nfprocbase/logs/NfPbLogs.h"
#include "nfprocbase/recovery/NfPbStartTimes.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "nfprocbase/start/NfPbInstanceLock.h"
#include "nfprocbase/start/PipelineDevice.h"

class CNfPbMetaConfig;
class CNfPbRecovery;
class CNfPbRemoteControl;
class CNfPbUpkeep;
class CNfProcBaseTimeDate;
struct TimeDateInitRecord;
namespace platform {
struct HeldKeys;
}

// The engine process from its first step to its last. It owns the blocks that do the work (logs, instance lock,
// settings, sound devices, timers, power, web pages) and knows only the order in which they start and stop. A product
// derives from it and tells in its hooks what is its own. One in a process, made before everything else and gone after
// it.
//
// A new block is a class with its own state that takes the CNfPbProcess and a few callbacks, never the host. It gets a
// member here and a line each in ProcBaseInit, OnTick, RequestStopOfBlocks and ProcBaseQuit, as far as it needs them.
class CNfProcBase : public CServiceMgr,
                    public CNfProcBaseHooks,
                    public CNfParameterCallback,
                    public CNfPbAudioCallback {
public:
    CNfProcBase();
    ~CNfProcBase() override;
    static CNfProcBase* Get();  // null outside its life

    // --- For blocks of the host and of the product -------------------------------------------------------------------
    const CNfProcBaseInitStruct& GetSetup() const { return setup_; }
    const std::string& GetHomeFolder() const { return process_.homeFolder; }  // ends with a separator
    const std::string& GetUniqueName() const { return process_.uniqueName; }  // begins the names of its files
    const std::string& GetCommandLine() const { return process_.commandLine; }
    bool IsStartedByService() const { return process_.startedByService; }  // also with "run"
    bool IsAsleep() const { return power_.IsAsleep(); }
    bool IsUptimeAtLeast(uint32_t ms, uint32_t& remainingMs);  // since the tree was complete

    CLogMgrClient& GetLog() { return logs_.startup; }  // "Startup"
    CLogMgrClient& GetEventLog() { return logs_.event; }

    // GetConfig is valid once the configuration tree exists; the others while the engine's tree does.
    CNfPbConfig& GetConfig() { return *config_; }
    CNfBuilder* GetBuilder() const { return builder_.get(); }  // the engine's tree
    CNfProcBaseStatus& GetStatus() { return pages_->status; }
    CNfPbSystemInfo& GetSystemInfo() { return pages_->systemInfo; }
    CNfPbAccess& GetAccess() { return pages_->access; }
    CNfPbRemoteControl& GetRemoteControl() { return *remote_; }
    CNfPbUpkeep& GetUpkeep() { return *upkeep_; }
    CNfHttp* GetHttp() const { return pages_ ? pages_->GetHttp() : nullptr; }  // null without web pages

    // Values of the configuration tree, and of the program's own settings file.
    int GetCfgInt(const char* key, int defaultValue) const;
    std::string GetCfgString(const char* key, const std::string& defaultText) const;
    static const char* GetMasterIniSection() { return kMasterIniSection; }
    int ReadMasterIniInt(const char* key, int defaultValue) const;

    // A button that saves the configuration and restarts the engine with it.
    std::unique_ptr<CNfParameter> CreateApplyConfigParameter();

    void CreateTimeDate(TimeDateInitRecord options);  // declares the pages of clock, zone and NTP

    // Greys every control of the tree by this condition; before OnInitFramework has returned.
    void SetGlobalGrayCondition(int op, CNfParameter* source, int value) {
        globalGrayCondition_ = {op, source, value, {}};
    }

    // --- Audio devices -----------------------------------------------------------------------------------------------
    void StartAudio() { audio_.StartAudio(); }
    void StopAudio() { audio_.StopAudio(); }
    std::vector<CNfPbAudioList*> GetAudioLists() { return audio_.GetAudioLists(); }  // one for each instance
    virtual bool IsAudioExpected() { return !IsAsleep() && audio_.IsAnyEnabled(); }
    bool IsAudioRunning() { return audio_.IsAnyRunning(); }  // blocks come

    // --- Saving, restart and power: any thread -----------------------------------------------------------------------
    [[nodiscard]] bool SaveState();  // false, with a line in the log: something is not on the disk
    void DisableStateSaving();       // for good: files that were just restored must not be overwritten
    void DoRestart();                // saves and restarts the service
    void DoRestartWithoutSave() { power_.DoRestartWithoutSave(); }
    void RestartOnPurpose();  // saves nothing, works in a console too, and is no step towards recovery mode
    void ScheduleExeRestart(int delayMs) { power_.ScheduleExeRestart(delayMs); }
    void DoSaveConfigAndShutdown(bool restart, bool force);
    void PowerOff(bool restart, bool force) { power_.PowerOff(restart, force); }
    void PowerSleep() { power_.PowerSleep(); }
    void PowerWake() { power_.PowerWake(); }
    [[noreturn]] void ForceTerminate(const char* reason) { freezeGuard_.ForceTerminate(reason); }

    // --- Entry of the process ----------------------------------------------------------------------------------------
    int ServiceCmdLineMain(const std::vector<std::string>& arguments) override;
    int IdentifyMain(const std::string& commandLine);
    int EntryPointRecovery(const std::string& commandLine);
    int EntryPoint() override;
    void ServiceQuit() override;
    void OnStopOverdue() override;
    bool CanRunService() override { return CheckNotRunning(false); }
    bool CanInstallService() override { return CheckNotRunning(true); }
    int OnServicePowerEvent(int event) override;

    // --- Default bodies of hooks -------------------------------------------------------------------------------------
    std::optional<int> HandleCommandLine(const std::string& commandLine) override;
    std::string GetProgramBaseName() override;
    void CreateGlobalTcpConsole() override { logs_.CreateGlobalTcpConsole(); }
    bool OpenCfgOptionFile() override { return config_->OpenCfgOptionFile(); }
    bool OpenAltCfgOptionFile() override { return config_->OpenAltCfgOptionFile(); }
    void DeclareConfigMenu(CNfBuilder& config) override { config_->DeclareConfigMenu(config); }
    void CreateProcessorCard(CNfBuilder& config) override { processorCard_.CreateProcessorCard(config); }
    void StopForUpdate() override;

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfProcBase"; }

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    CLogMgrClient& GetDebugLog() { return logs_.debug; }
    int GetFlushDelay() const { return GetCfgInt("flush_delay", 30000); }  // ms
    std::string ReadMasterIniString(const char* key, const std::string& defaultText) const;
    std::string GetVolatileRegistryKey() const { return process_.GetVolatileRegistryKey(); }
    void RestartExe() { power_.RestartExe(); }
    std::unique_ptr<CNfParameter> CreateApplyMetaConfigParameter();
    void DoApplyMetaConfigAndRestart();
    void AddDeviceChoiceGroup(const CNfPbDeviceChoiceGroup& group) { audio_.AddChoiceGroup(group); }
    // Takes the blocks of a list's devices, for a product that does not override these three. From OnInitFramework on.
    CNfRuntimeRouting& GetRuntimeRouting(int list) { return routings_->Get(list); }
    void OnOutputBlock(CNfPbAudio& device, int32_t* const* outputs, int frames) override {
        routings_->For(device).OnOutputBlock(device, outputs, frames);
    }
    void OnInputBlock(CNfPbAudio& device, int32_t* const* inputs, int frames) override {
        routings_->For(device).OnInputBlock(device, inputs, frames);
    }
    void OnDeviceBlock(CNfPbAudio& device, int32_t* const* channels, int frames) override {
        routings_->For(device).OnDeviceBlock(device, channels, frames);
    }

private:
    using State = CNfPbLife::State;
    // Results of a start, and exit statuses.
    enum : int { kOk = 0, kSetupFailed = -1, kInitFailed = 5, kNotStarted = 7, kNeedsMetaConfig = 10 };

    // --- Start -------------------------------------------------------------------------------------------------------
    int EntryPointInternal();
    int RunPass();
    void ResetState();
    bool CallSetupProcBase();
    bool CheckNotRunning(bool isInstalling);
    void PreInitTimeDate();
    bool IsRecoveryAllowed() const;
    bool CheckRecoveryMode();
    int EnterRecoveryMode();
    void EnterRunMode();
    bool ProcBaseInit();
    bool BuildTree();
    void CreateUpkeep();
    void ApplyGlobalGrayCondition();
    void ConnectWatchdog();

    // --- Running -----------------------------------------------------------------------------------------------------
    void OnTick(int intervalMs);
    void OnSlowTick(bool isFirst);
    void EnterSleep();
    void LeaveSleep();
    void SignalShutdown(bool isComing);
    bool HandUpdateToWatchdog();

    // --- End ---------------------------------------------------------------------------------------------------------
    void AbandonStart();
    void ProcBaseQuit();
    void LogEnd();
    void PrimeKill();
    void RequestStopOfBlocks();
    void StopAllAudio();
    void DestroyTree();

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    void RunAsApplication();
    void ForceQuit(State end);  // Ending or Restarting; once for each start
    std::optional<int> LoadMetaConfig(const platform::HeldKeys& keys, bool& forcesConfigMode);
    int RunMetaConfigGui();

    CNfProcBaseInitStruct setup_;
    CNfPbProcess process_;
    CNfPbLife life_{process_};
    std::optional<bool> setupResult_;  // of SetupProcBase, which is asked once between two ends

    CNfPbLogs logs_{process_};
    CNfPbInstanceLock instanceLock_{process_};
    std::vector<platform::CExclusiveDevice> pipelineDevices_;
    CNfPbAudioDevices audio_{process_};
    std::unique_ptr<CNfPbRoutings> routings_;
    CNfPbProcessorCard processorCard_{process_};
    CSimpleMutex saveLock_{"CNfProcBase::saveLock"};  // a late SaveState must not meet the end of config_
    std::unique_ptr<CNfPbConfig> config_;
    std::unique_ptr<CNfPbMetaConfig> metaConfig_;
    std::unique_ptr<CNfProcBaseTimeDate> timeDate_;
    std::unique_ptr<CNfPbPages> pages_;
    std::unique_ptr<CNfBuilder> builder_;
    std::unique_ptr<CNfPbRemoteControl> remote_;
    CNfPbStartTimes startTimes_{process_};
    bool isRecoveryForced_ = false;  // by the operator, so that a restart does not end it
    CNfRackmount rackmount_;
    const CNfPbUpkeepCalls upkeepCalls_;
    std::unique_ptr<CNfPbUpkeep> upkeep_;
    std::unique_ptr<CNfPbRecovery> recovery_;  // in place of all trees
    CNfParameterAutoGrayList::Condition globalGrayCondition_;
    CNfUptime uptime_;
    CNfForcedFaults forcedFaults_;
    CNfPbPower power_;
    CNfPbSleepWatch sleepWatch_;
    CNfPbVisitors visitors_;
    CNfPbTimers timers_;  // last members, so destroyed first: their threads call all the others
    CNfPbFreezeGuard freezeGuard_;
};
