#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/logs/FreezeTerminate.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/system/UniqueNameMutex.h"
#include "nfcommonlib/system/WindowStuff.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/audio/NfPbAudioCallback.h"
#include "nfprocbase/audio/NfPbAudioWatchdog.h"
#include "nfprocbase/life/ForcedFaults.h"
#include "nfprocbase/life/HomePlace.h"
#include "nfprocbase/life/NfProcBaseIpc.h"
#include "nfprocbase/life/PipelineDevice.h"
#include "nfprocbase/life/Uptime.h"
#include "nfprocbase/service/ServiceMgr.h"

class CLogMgr;
class CNfPbAudioList;
class CVirtualPresetManager;
class CVirtualPreset_file;

// Names of this computer in its network.
struct NfHostInfo {
    std::string hostName, mainAddress, mainAdapter;
    std::string audioAdapter;  // carries audio over IP; empty: none
};

// The engine process from its first step to its last: folders and logs, the single-instance lock, the parameter tree,
// sound devices, timers, servers, and the ordered end of them all. A product derives from it and tells in its hooks
// what is its own. One in a process, made before everything else and gone after it.
class CNfProcBase : public CServiceMgr,
                    public CNfProcBaseHooks,
                    public CNfParameterCallback,
                    public CNfPbAudioCallback,
                    public CNfBuilderCallback,
                    private CUtilityTimerCallback,
                    private CFreezeTerminate_Callback,
                    private CWindowStuff_Parent {
public:
    CNfProcBase();
    ~CNfProcBase() override;
    static CNfProcBase* Get();  // null outside its life

    // --- For blocks of the host and of the product
    // ---------------------------------------------------------------------
    const CNfProcBaseInitStruct& GetSetup() const { return setup_; }
    const std::string& GetHomeFolder() const { return place_.folder; }      // ends with "/"
    const std::string& GetUniqueName() const { return place_.uniqueName; }  // begins the names of its files
    std::string GetLogFolder() const { return place_.folder + "log/"; }
    std::string GetDumpFolder() const { return place_.folder + "dump/"; }
    const std::string& GetCommandLine() const { return commandLine_; }
    const NfHostInfo& GetHostInfo() const { return hostInfo_; }
    bool IsStartedByService() const { return startedByService_; }  // also with "run"

    CNfBuilder* GetBuilder() const { return builder_.get(); }              // the engine's tree
    CNfBuilder* GetConfigBuilder() const { return configBuilder_.get(); }  // settings that are read once at start
    CVirtualPreset_file* GetOptionFile() const { return optionFile_; }     // where they are kept
    const std::vector<std::unique_ptr<CNfPbAudioList>>& GetAudioLists() const { return audioLists_; }

    CLogMgrClient& GetLog() { return log_; }  // "Startup"
    CLogMgrClient& GetEventLog() { return eventLog_; }
    CLogMgrClient& GetDebugLog() { return debugLog_; }

    // Values of the configuration tree, and of the program's own settings file.
    int GetCfgInt(const char* key, int defaultValue) const;
    std::string GetCfgString(const char* key, const std::string& defaultText) const;
    int GetFlushDelay() const { return GetCfgInt("flush_delay", 30000); }  // ms
    static const char* GetMasterIniSection() { return "NfProcBase_Master"; }
    int ReadMasterIniInt(const char* key, int defaultValue) const;
    std::string ReadMasterIniString(const char* key, const std::string& defaultText) const;
    std::string GetVolatileRegistryKey() const;  // forgotten when the computer restarts

    // Greys every control of the tree by this condition; before OnInitFramework has returned.
    void SetGlobalGrayCondition(int op, CNfParameter* source, int value) { globalGrayCondition_ = {op, source, value}; }

    bool IsAsleep() const { return isAsleep_; }
    bool IsUptimeAtLeast(uint32_t ms, uint32_t& remainingMs);  // since the tree was complete

    // --- Audio devices
    // -------------------------------------------------------------------------------------------------
    void StartAudio();
    void StopAudio();

    // --- Saving, restart and power: any thread
    // ---------------------------------------------------------------------------
    void SaveState();
    void DisableStateSaving();  // for good: files that were just restored must not be overwritten
    void DoRestart();           // saves and restarts the service
    void DoRestartWithoutSave();
    void RestartExe();
    void ScheduleExeRestart(int delayMs);
    void DoSaveConfigAndShutdown(bool restart, bool force);
    void PowerOff(bool restart, bool force);
    void PowerSleep();
    void PowerWake();
    [[noreturn]] void ForceTerminate(const char* reason);

    // --- Settings files and the configuration tree
    // -----------------------------------------------------------------------
    bool CreateNfCfg();  // false: its options could not be read
    void DestroyNfCfg();
    CVirtualPreset_file* OpenSettingsFile(const std::string& name, bool isConfig);
    void FlushConfig(bool force);  // writes what was changed some time ago, or at once

    // --- Entry of the process
    // --------------------------------------------------------------------------------------------
    int ServiceCmdLineMain(const std::vector<std::string>& arguments) override;
    int IdentifyMain(const std::string& commandLine);
    int EntryPointRecovery(const std::string& commandLine);
    int EntryPoint() override;
    void ServiceQuit() override;
    bool CanRunService() override { return CheckNotRunning(false); }
    bool CanInstallService() override { return CheckNotRunning(true); }
    int OnServicePowerEvent(int event) override;

    // --- Default bodies of hooks
    // -----------------------------------------------------------------------------------------
    std::optional<int> HandleCommandLine(const std::string& commandLine) override;
    std::string GetProgramBaseName() override;
    void CreateGlobalTcpConsole() override;
    bool OpenCfgOptionFile() override;
    bool OpenAltCfgOptionFile() override;
    void DeclareConfigMenu(CNfBuilder& config) override;
    void StopForUpdate() override;

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfProcBase"; }
    void OnBuilderNotice(CNfBuilder* /*builder*/, CNfBuilderRecord* /*record*/) override {}

private:
    enum class LoopEnd { None, Quit, RestartInProcess, Relaunch };

    // --- Start
    // -----------------------------------------------------------------------------------------------------------
    int EntryPointInternal();
    int RunPass();
    void ResetState();
    void LogStep(const char* text);
    bool CallSetupProcBase();
    void WriteIdentity() const;
    void LogBanner();
    void FindPlace();
    void InitLogMgr();
    void OpenLogFolder();
    void InitCrashReports();
    void OpenConsoleWindow();
    void InitHostInfo();
    void PostBootWait();
    bool TryAcquireUNM();
    bool AcquireUNM();
    bool CheckNotRunning(bool isInstalling);
    void CreateIpc();
    int PrimeKillRunningInstance();
    std::string GetStartupTracePath() const { return place_.folder + place_.uniqueName + " - startup.log"; }
    std::string GetConfigOptionsPath() const;
    std::string GetConfigOptionsSection() const { return setup_.instanceTitle.GetShortest() + ": Settings"; }

    bool ProcBaseInit();
    void SetUpProductInfo();
    void ApplyGlobalGrayCondition();
    void StartFreezeWatchdog();
    void CreateAudioListsPerInstance(CVirtualPreset_file& settings);

    // --- Timers
    // ----------------------------------------------------------------------------------------------------------
    void StartUtilityTimers();
    void SuspendUtilityTimers();
    void StopMaintenanceTimers();
    void OnTimer(CUtilityTimer* timer) override;
    void OnMaintenanceTimerInternal(int intervalMs);
    void CheckAudioWatchdog();
    void LogUptimeMilestone();
    void PrepareCrashRelaunch();
    void UpdateIPC();

    // --- End
    // -------------------------------------------------------------------------------------------------------------
    void ForceQuit();
    void ProcBaseQuit();
    void PrimeKill();
    void SignalEnd();
    void StopDevices();
    void EndAllThreads();
    void StopAudioInTime();
    void DestroyAudioLists();
    void OnTerminate() override;
    bool RelaunchExe();

    // A program that is no service lives in a loop of messages, from other programs or itself.
    int RunMessageLoop();
    bool HandleWindowMessage(platform::WindowHandle window, uint32_t message, int32_t wParam, int32_t lParam,
                             int32_t& result) override;

    CNfProcBaseInitStruct setup_;
    const platform::SystemTime constructed_;
    std::string commandLine_;
    NfHomePlace place_;
    NfHostInfo hostInfo_;
    bool startedByService_ = false;
    bool setupDone_ = false, isSetupGood_ = false;
    bool isFirstPass_ = true;
    bool isLockedOut_ = false;  // another copy runs here, and the files are its own

    std::unique_ptr<CLogMgr> logMgr_;
    CLogMgrClient log_, eventLog_, debugLog_;
    CTcpConsoleGlobal console_;
    CUniqueNameMutex uniqueNameMutex_;
    std::vector<platform::CExclusiveDevice> pipelineDevices_;

    std::unique_ptr<CVirtualPresetManager> presetFiles_, configFiles_;
    CVirtualPreset_file* settingsFile_ = nullptr;
    CVirtualPreset_file* optionFile_ = nullptr;
    std::unique_ptr<CNfBuilder> builder_, configBuilder_;
    std::vector<std::unique_ptr<CNfPbAudioList>> audioLists_;
    CNfPbAudioWatchdog audioWatchdog_;
    CNfParameterAutoGrayList::Condition globalGrayCondition_;
    std::unique_ptr<CNfProcBaseIpcView> ipc_;

    std::array<CUtilityTimer, 9> maintenanceTimers_;
    CUtilityTimer slowTimer_;
    CNfUptime uptime_;
    std::atomic<bool> systemInfoPending_{false};
    std::atomic<uint32_t> restartDueTick_{0};  // 0: none
    uint32_t lastSecondTick_ = 0;
    int audioStalls_ = 0;
    CNfForcedFaults forcedFaults_;

    CSimpleMutex autoSaveMutex_{"CNfProcBase::mutexAutoSaveState"};
    std::atomic<bool> savingDisabled_{false};
    std::atomic<bool> configSavingBlocked_{false};  // by a visitor of the shared block
    std::atomic<bool> isAsleep_{false};
    std::atomic<bool> quitInProgress_{false};
    bool isInProcessRestart_ = false;
    LoopEnd loopEnd_ = LoopEnd::None;
};
