#pragma once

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
#include "nfcommonlib/system/UniqueNameMutex.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/audio/NfPbAudioCallback.h"
#include "nfprocbase/audio/NfPbAudioWatchdog.h"
#include "nfprocbase/service/ServiceMgr.h"

class CLogMgr;
class CNfPbAudioList;
class CVirtualPresetManager;
class CVirtualPreset_file;

// The engine process from its first step to its last: folders and logs, the single-instance lock, the parameter tree,
// sound devices, timers, servers, and the ordered end of them all. A product derives from it and tells in its hooks
// what is its own. One in a process, made before everything else and gone after it.
class CNfProcBase : public CServiceMgr,
                    public CNfProcBaseHooks,
                    public CNfParameterCallback,
                    public CNfPbAudioCallback,
                    public CNfBuilderCallback {
public:
    CNfProcBase();
    ~CNfProcBase() override;
    static CNfProcBase* Get();  // null outside its life

    // --- For blocks of the host and of the product
    // ---------------------------------------------------------------------
    const CNfProcBaseInitStruct& GetSetup() const { return setup_; }
    const std::string& GetHomeFolder() const { return homeFolder_; }  // ends with "/"
    const std::string& GetUniqueName() const { return uniqueName_; }  // begins the names of its files
    std::string GetLogFolder() const { return homeFolder_ + "log/"; }
    std::string GetDumpFolder() const { return homeFolder_ + "dump/"; }
    const std::string& GetCommandLine() const { return commandLine_; }
    const NfHostInfo& GetHostInfo() const { return hostInfo_; }
    bool IsStartedByService() const { return startedByService_; }  // also with "run"

    CNfBuilder* GetBuilder() const { return builder_.get(); }              // the engine's tree
    CNfBuilder* GetConfigBuilder() const { return configBuilder_.get(); }  // settings that are read once at start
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
    void CloseNfCfg(bool save);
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
    bool CheckNotRunning(bool isInstalling);

    CNfProcBaseInitStruct setup_;
    std::string commandLine_, homeFolder_, uniqueName_;
    NfHostInfo hostInfo_;
    bool startedByService_ = false;

    std::unique_ptr<CLogMgr> logMgr_;
    CLogMgrClient log_, eventLog_, debugLog_;
    CUniqueNameMutex uniqueNameMutex_;

    std::unique_ptr<CVirtualPresetManager> presetFiles_, configFiles_;
    std::unique_ptr<CNfBuilder> builder_, configBuilder_;
    std::vector<std::unique_ptr<CNfPbAudioList>> audioLists_;
    CNfPbAudioWatchdog audioWatchdog_;
    CNfParameterAutoGrayList::Condition globalGrayCondition_;
};
