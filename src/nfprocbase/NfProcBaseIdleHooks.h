#pragma once

#include <string>

class CNfBuilder;
class CNfParameterCallback;
class CNfPbAudio;
class CNfPbAudioList;
class CUtilityTimer;
struct CLogMgrSettings;
struct CNfTcpServerInitStruct;
namespace serialcommdev {
class CVentrixQM424Nf;
struct QM424Capabilities;
}  // namespace serialcommdev

// Idle: no program overrides these hooks of the process host, so their defaults hold. CNfProcBaseHooks has the others,
// and tells of threads. In the order in which they are asked.
class CNfProcBaseIdleHooks {
public:
    virtual ~CNfProcBaseIdleHooks() = default;

    // --- First steps and logs ----------------------------------------------------------------------------------------
    virtual std::string GetSelfDescription() { return {}; }  // for "identify dev_test"
    virtual bool UsesWinsock() { return true; }              // false: no part of a network, it has no name there
    virtual void OnLogInstance(CLogMgrSettings& /*log*/) {}
    virtual void OnLogManagerStarted() {}
    virtual void OnLogFolderReady() {}
    virtual int GetConsoleBasePort() { return 3400; }    // one port for each log; 0: none
    virtual bool HonourConsoleOption() { return true; }  // "console=unthreaded" counts

    // --- Recovery mode and meta configuration ------------------------------------------------------------------------
    virtual void OnRecoveryTree(CNfBuilder& /*tree*/) {}
    virtual void DeclareMetaConfigParameters(CNfBuilder& /*tree*/, CNfParameterCallback& /*owner*/) {}
    virtual void OnMetaConfigLoaded(CNfBuilder& /*tree*/) {}
    virtual void OnMetaConfig() {}

    // --- Configuration tree ------------------------------------------------------------------------------------------
    virtual void OnConfigOptionsFile(const std::string& /*path*/, const std::string& /*section*/) {}
    virtual void OnConfigTreeStart(CNfBuilder& /*config*/) {}
    virtual void OnBeforeConfigMenu(CNfBuilder& /*config*/) {}
    virtual void OnConfigMenuStart(CNfBuilder& /*config*/) {}
    virtual void OnProcessorCardCreated(serialcommdev::CVentrixQM424Nf& /*card*/) {}

    // --- The engine's tree -------------------------------------------------------------------------------------------
    virtual void OnStatusInit(CNfBuilder& /*tree*/, CNfPbAudioList& /*list*/) {}
    virtual void OnProcessorCardOptions(serialcommdev::QM424Capabilities& /*options*/) {}
    virtual void OnFinalized() {}

    // --- Audio, timers and servers -----------------------------------------------------------------------------------
    virtual void OnBeforeStartAudio() {}
    virtual void OnAfterStartAudio() {}
    virtual bool UsesUtilityTimers() { return true; }
    virtual bool UsesVisTimer() { return true; }
    virtual void OnStartTimers(CNfBuilder& /*tree*/) {}
    virtual void OnSlowMaintenanceTimer() {}  // every 10 s, on a thread that may wait for disks
    virtual void OnOtherUtilityTimer(CUtilityTimer& /*timer*/) {}
    virtual void OnTimeDateEvent() {}  // the local time has jumped
    virtual void OnTcpServerOptions(CNfTcpServerInitStruct& /*options*/) {}

    // --- Between the items of the status pages -----------------------------------------------------------------------
    virtual void OnSystemInfoAfterCpu() {}
    virtual void OnSystemInfoAfterUptime() {}
    virtual void OnSystemInfoAfterCommands() {}
    virtual void OnCpuCoresDeclared() {}
    virtual void OnNetworkInfoEnd() {}
    virtual void OnDeviceStatusDeclared(CNfPbAudio& /*device*/) {}

    // --- Sleep and power: any thread ---------------------------------------------------------------------------------
    virtual bool IsPowerOffAllowed() { return true; }
    virtual void OnPowerSleep() {}
    virtual void OnPowerWake() {}

    // --- The end -----------------------------------------------------------------------------------------------------
    virtual bool KeepDevicesOnPrimeKill() { return false; }
    virtual void OnStateSaved() {}
    virtual void OnCloseNfCfg(CNfBuilder& /*config*/) {}
    virtual void OnBeforeDestroyAudioLists() {}
    virtual void OnAfterDestroyAudioLists() {}
    virtual void OnBeforeDestroyNfCfg() {}
    virtual void OnAfterDestroyNfCfg() {}
    virtual void OnForceTerminate() {}  // the process ends at once; must not wait for anything
};
