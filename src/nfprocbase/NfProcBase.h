#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/logs/FreezeTerminate.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogRation.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/system/programs/UniqueNameMutex.h"
#include "nfcommonlib/system/programs/WindowStuff.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/access/NfPbAccess.h"
#include "nfprocbase/audio/NfPbAudioCallback.h"
#include "nfprocbase/audio/NfPbAudioWatchdog.h"
#include "nfprocbase/config/NfPbConfig.h"
#include "nfprocbase/life/ForcedFaults.h"
#include "nfprocbase/life/NfProcBaseIpc.h"
#include "nfprocbase/life/PipelineDevice.h"
#include "nfprocbase/life/Uptime.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "nfprocbase/status/NfPbHttpStatus.h"
#include "nfprocbase/status/NfPbStartupLog.h"
#include "nfprocbase/status/NfPbSystemInfo.h"
#include "nfprocbase/status/NfProcBaseStatus.h"

class CLogMgr;
class CNfHttp;
class CNfPbAudioList;

// The engine process from its first step to its last: folders and logs, the single-instance lock, the parameter tree,
// sound devices, timers, web pages, and the ordered end of them all. A product derives from it and tells in its hooks
// what is its own. One in a process, made before everything else and gone after it.
class CNfProcBase : public CServiceMgr,
                    public CNfProcBaseHooks,
                    public CNfParameterCallback,
                    public CNfPbAudioCallback,
                    private CNfPbConfigCallback,
                    private CNfPbAccessCallback,
                    private CNfProcBaseStatus_Interface,
                    private CUtilityTimerCallback,
                    private CFreezeTerminate_Callback,
                    private CWindowStuff_Parent {
public:
    CNfProcBase();
    ~CNfProcBase() override;
    static CNfProcBase* Get();  // null outside its life

    // --- For blocks of the host and of the product -------------------------------------------------------------------
    const CNfProcBaseInitStruct& GetSetup() const { return setup_; }
    const std::string& GetHomeFolder() const { return process_.homeFolder; }  // ends with a separator
    const std::string& GetUniqueName() const { return process_.uniqueName; }  // begins the names of its files
    const std::string& GetCommandLine() const { return process_.commandLine; }
    bool IsStartedByService() const { return startedByService_; }  // also with "run"
    bool IsAsleep() const { return isAsleep_; }
    bool IsUptimeAtLeast(uint32_t ms, uint32_t& remainingMs);  // since the tree was complete

    CLogMgrClient& GetLog() { return log_; }  // "Startup"
    CLogMgrClient& GetEventLog() { return eventLog_; }
    CLogMgrClient& GetDebugLog() { return debugLog_; }

    // They exist from the start of the configuration tree, those below it while the engine's tree does.
    CNfPbConfig& GetConfig() { return *config_; }
    CNfBuilder* GetBuilder() const { return builder_.get(); }  // the engine's tree
    CNfProcBaseStatus& GetStatus() { return pages_->status; }
    CNfPbSystemInfo& GetSystemInfo() { return pages_->systemInfo; }
    CNfPbAccess& GetAccess() { return pages_->access; }
    CNfHttp* GetHttp() const { return http_.get(); }  // null without web pages

    // Values of the configuration tree, and of the program's own settings file.
    int GetCfgInt(const char* key, int defaultValue) const;
    std::string GetCfgString(const char* key, const std::string& defaultText) const;
    int GetFlushDelay() const { return GetCfgInt("flush_delay", 30000); }  // ms
    static const char* GetMasterIniSection() { return "NfProcBase_Master"; }
    int ReadMasterIniInt(const char* key, int defaultValue) const;
    std::string ReadMasterIniString(const char* key, const std::string& defaultText) const;
    std::string GetVolatileRegistryKey() const;  // forgotten when the computer restarts

    // Greys every control of the tree by this condition; before OnInitFramework has returned.
    void SetGlobalGrayCondition(int op, CNfParameter* source, int value) {
        globalGrayCondition_ = {op, source, value, {}};
    }

    // --- Audio devices -----------------------------------------------------------------------------------------------
    void StartAudio();
    void StopAudio();
    std::vector<CNfPbAudioList*> GetAudioLists() override;  // one for each instance
    bool IsAudioExpected() override;                        // a device is chosen, and the computer does not sleep
    bool IsAudioRunning() override;                         // blocks come

    // --- Saving, restart and power: any thread -----------------------------------------------------------------------
    [[nodiscard]] bool SaveState();  // false, with a line in the log: something is not on the disk
    void DisableStateSaving();       // for good: files that were just restored must not be overwritten
    void DoRestart();                // saves and restarts the service
    void DoRestartWithoutSave();
    void RestartExe();
    void ScheduleExeRestart(int delayMs);
    void DoSaveConfigAndShutdown(bool restart, bool force);
    void PowerOff(bool restart, bool force);
    void PowerSleep();
    void PowerWake();
    [[noreturn]] void ForceTerminate(const char* reason);

    // --- Entry of the process ----------------------------------------------------------------------------------------
    int ServiceCmdLineMain(const std::vector<std::string>& arguments) override;
    int IdentifyMain(const std::string& commandLine);
    int EntryPointRecovery(const std::string& commandLine);
    int EntryPoint() override;
    void ServiceQuit() override;
    bool CanRunService() override { return CheckNotRunning(false); }
    bool CanInstallService() override { return CheckNotRunning(true); }
    int OnServicePowerEvent(int event) override;

    // --- Default bodies of hooks -------------------------------------------------------------------------------------
    std::optional<int> HandleCommandLine(const std::string& commandLine) override;
    std::string GetProgramBaseName() override;
    void CreateGlobalTcpConsole() override;
    bool OpenCfgOptionFile() override { return config_->OpenCfgOptionFile(); }
    bool OpenAltCfgOptionFile() override { return config_->OpenAltCfgOptionFile(); }
    void DeclareConfigMenu(CNfBuilder& config) override { config_->DeclareConfigMenu(config); }
    void StopForUpdate() override;

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfProcBase"; }

private:
    enum class LoopEnd { None, Quit, RestartInProcess, Relaunch };

    // What the engine's tree shows of the host, made and gone with it.
    struct Pages {
        explicit Pages(CNfProcBase& host)
            : access(host.process_, host), systemInfo(host.process_, status, host), startupLog(host.GetTracePath()) {}
        CNfProcBaseStatus status;
        CNfPbAccess access;
        CNfPbSystemInfo systemInfo;
        CNfPbHttpStatus statusPage;
        CNfPbStartupLog startupLog;
    };

    // --- Start -------------------------------------------------------------------------------------------------------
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
    std::string GetLogFolder() const { return process_.homeFolder + "log/"; }
    std::string GetDumpFolder() const { return process_.homeFolder + "dump/"; }
    std::string GetTracePath() const { return process_.GetFilePath("startup.log"); }
    std::string GetConfigOptionsPath() const { return process_.GetFilePath(setup_.optionsFileName); }
    std::string GetConfigOptionsSection() const { return setup_.instanceTitle.GetShortest() + ": Settings"; }

    bool ProcBaseInit();
    void SetUpProductInfo();
    void ApplyGlobalGrayCondition();
    void InitHttp();
    void StartFreezeWatchdog();

    // --- Timers ------------------------------------------------------------------------------------------------------
    void StartUtilityTimers();
    void SuspendUtilityTimers();
    void StopMaintenanceTimers();
    void OnTimer(CUtilityTimer* timer) override;
    void OnMaintenanceTimerInternal(int intervalMs);
    void OnSecond();
    void CheckAudioWatchdog();
    void LogUptimeMilestone();
    void PrepareCrashRelaunch();
    void UpdateIPC();

    // --- End ---------------------------------------------------------------------------------------------------------
    void ForceQuit();
    void AbandonStart();
    void ProcBaseQuit();
    void SaveStateInTime();
    void PrimeKill();
    void SignalEnd();
    void EndAllThreads();
    void StopAudioInTime();
    void DestroyTree();
    void OnTerminate() override;
    bool RelaunchExe();
    void RunDevUpdate();

    // A program that is no service lives in a loop of messages, from other programs or itself.
    int RunMessageLoop();
    bool HandleWindowMessage(platform::WindowHandle window, uint32_t message, int32_t wParam, int32_t lParam,
                             int32_t& result) override;

    // --- What the blocks of the host ask for -------------------------------------------------------------------------
    void CreateAudioLists(CVirtualPreset_file& options) override;
    void DestroyAudioLists() override;
    void OnConfigCommand(CNfParameterCallback* source, CNfParameter* parameter, int kind) override {
        NfParameterCallback(source, parameter, kind, nullptr);
    }
    void OnWhitelistChanged(const CIpWhitelist& list) override { OnHttpWhitelistChanged(list); }
    int GetStatusLimitA() override { return setup_.statusLimitA; }
    int GetStatusLimitB() override { return setup_.statusLimitB; }
    int GetStatusLimitC() override { return setup_.statusLimitC; }
    int GetRemotePort() override { return 0; }
    int GetRemoteCount() override { return 0; }

    CNfProcBaseInitStruct setup_;
    CNfPbProcess process_;
    const platform::SystemTime constructed_;
    bool startedByService_ = false;
    bool setupDone_ = false, isSetupGood_ = false;
    bool isFirstPass_ = true;

    std::unique_ptr<CLogMgr> logMgr_;
    CLogMgrClient log_, eventLog_, debugLog_;
    CTcpConsoleGlobal console_;
    CUniqueNameMutex uniqueNameMutex_;
    std::vector<platform::CExclusiveDevice> pipelineDevices_;

    std::vector<std::unique_ptr<CNfPbAudioList>> audioLists_;
    CSimpleMutex audioMutex_{"CNfProcBase::mutexAudio"};  // held while devices start or stop
    CLogRation audioStartRation_;
    CNfPbAudioWatchdog audioWatchdog_;
    std::unique_ptr<CNfPbConfig> config_;
    std::unique_ptr<Pages> pages_;
    std::unique_ptr<CNfBuilder> builder_;
    std::unique_ptr<CNfHttp> http_;
    CNfParameterAutoGrayList::Condition globalGrayCondition_;
    std::unique_ptr<CNfProcBaseIpcView> ipc_;
    uint32_t seenHaltProcessId_ = 0;

    std::array<CUtilityTimer, 9> maintenanceTimers_;
    CUtilityTimer slowTimer_;
    CNfUptime uptime_;
    std::atomic<bool> systemInfoPending_{false};
    std::atomic<uint32_t> restartDueTick_{0};  // 0: none
    uint32_t lastSecondTick_ = 0, secondCount_ = 0;
    int audioStalls_ = 0;
    CNfForcedFaults forcedFaults_;

    std::atomic<bool> isAsleep_{false};
    std::atomic<bool> quitInProgress_{false};
    bool isInProcessRestart_ = false;
    LoopEnd loopEnd_ = LoopEnd::None;
};
