#pragma once

#include <optional>
#include <string>

class CIpWhitelist;
class CNfBuilder;
class CNfParameter;
class CNfParameterCallback;
class CNfPbAudio;
class CNfPbAudioList;
class CNfProcBaseInitStruct;
class CUtilityTimer;
struct CLogMgrConfig;
struct CLogMgrSettings;
struct CNfHttpOptions;
struct CNfPbHttpStatusSetup;
struct CNfProductInfo;
struct CNfTcpServerInitStruct;
struct PreInitTimeDateRecord;
namespace serialcommdev {
class CVentrixQM424Nf;
struct QM424Capabilities;
}  // namespace serialcommdev

// What a product adds to the process host, in the order in which it is asked. All run on the thread that starts or
// stops the process, except where noted; a product overrides what it needs.
class CNfProcBaseHooks {
public:
    virtual ~CNfProcBaseHooks() = default;

    // --- First steps: no folder and no log yet -----------------------------------------------------------------------
    // A result: the command line is dealt with, and this is the exit status.
    virtual std::optional<int> HandleCommandLine(const std::string& commandLine) = 0;
    virtual std::string GetSelfDescription() { return {}; }  // for "identify dev_test"
    virtual bool SetupProcBase(CNfProcBaseInitStruct& /*setup*/) { return true; }
    virtual std::string GetProgramBaseName() = 0;
    virtual bool UsesWinsock() { return true; }  // false: no part of a network, it has no name there
    // Title of the window that takes messages of other programs; a service has none.
    virtual std::string GetUtilityWindowNames() { return "NfProcBase utility window"; }

    // True: the zone is put right before the logs are opened. The home folder is known by then.
    virtual bool GetPreInitTimeDate(PreInitTimeDateRecord& /*record*/) { return false; }

    // --- Logs and consoles -------------------------------------------------------------------------------------------
    virtual std::string GetConsoleName() { return "NfProcBase"; }
    virtual void OnLogInstance(CLogMgrSettings& /*log*/) {}
    virtual void OnLogManagerSettings(CLogMgrConfig& /*settings*/) {}
    virtual void OnLogManagerStarted() {}
    virtual void OnLogFolderReady() {}
    virtual void CreateGlobalTcpConsole() = 0;           // for everything that DebugPrintf prints
    virtual int GetConsoleBasePort() { return 3400; }    // one port for each log; 0: none
    virtual bool HonourConsoleOption() { return true; }  // "console=unthreaded" counts

    // --- Recovery mode and meta configuration ------------------------------------------------------------------------
    virtual void OnRecoveryTree(CNfBuilder& /*tree*/) {}
    virtual void DeclareMetaConfigParameters(CNfBuilder& /*tree*/, CNfParameterCallback& /*owner*/) {}
    virtual void OnMetaConfigLoaded(CNfBuilder& /*tree*/) {}
    virtual void OnMetaConfig() {}

    // --- Configuration tree ------------------------------------------------------------------------------------------
    virtual void OnConfigOptionsFile(const std::string& /*path*/, const std::string& /*section*/) {}
    virtual bool OpenCfgOptionFile() = 0;  // true when it was read
    virtual bool OpenAltCfgOptionFile() = 0;
    virtual void OnConfigTreeStart(CNfBuilder& /*config*/) {}
    virtual void OnAudioListCreated(CNfPbAudioList& /*list*/, int /*instance*/) {}  // adds channel sets and devices
    virtual void OnBeforeConfigMenu(CNfBuilder& /*config*/) {}
    virtual void OnConfigMenuStart(CNfBuilder& /*config*/) {}
    virtual void DeclareConfigMenu(CNfBuilder& config) = 0;
    virtual void DeclareProductConfigParameters(CNfBuilder& /*config*/, CNfParameterCallback& /*owner*/) {}
    virtual void CreateProcessorCard(CNfBuilder& /*config*/) {}
    virtual void OnProcessorCardCreated(serialcommdev::CVentrixQM424Nf& /*card*/) {}
    virtual void OnAfterDeviceConfig(CNfBuilder& /*config*/, CNfParameterCallback& /*owner*/) {}

    // --- The engine's tree -------------------------------------------------------------------------------------------
    virtual void OnProductInfo(CNfProductInfo& /*info*/) {}
    virtual void OnStatusInit(CNfBuilder& /*tree*/, CNfPbAudioList& /*list*/) {}
    // Declares everything and builds the product's blocks. False, with the reason, ends the start.
    virtual bool OnInitFramework(CNfBuilder& /*tree*/, std::string& /*errorText*/) { return true; }
    virtual void OnProcessorCardOptions(serialcommdev::QM424Capabilities& /*options*/) {}
    virtual void PreFinalize(CNfBuilder& /*tree*/) {}
    virtual void PostFinalize(CNfBuilder& /*tree*/) {}  // settings are loaded, owners have heard of them
    virtual void OnFinalized() {}

    // --- Audio -------------------------------------------------------------------------------------------------------
    virtual int GetSampleRate() = 0;                    // Hz, of the programme; any thread
    virtual bool ProductStartAudio() { return false; }  // true: the product does it itself
    virtual bool IsAudioStartAllowed() { return true; }
    virtual void OnBeforeStartAudio() {}
    virtual void OnAfterStartAudio() {}
    virtual bool ProductStopAudio() { return false; }  // true: likewise. May come from the utility timers' thread
    virtual void OnBeforeDestroyAudioLists() {}
    virtual void OnAfterDestroyAudioLists() {}

    // --- Timers ------------------------------------------------------------------------------------------------------
    virtual bool UsesUtilityTimers() { return true; }
    virtual int GetShortestTickMs() { return 10; }  // of OnMaintenanceTimer, up to 100; faster ticks are left out
    virtual bool UsesVisTimer() { return true; }
    virtual void OnStartTimers(CNfBuilder& /*tree*/) {}
    virtual void OnMaintenanceTimer(int /*intervalMs*/) {}  // 10 to 2000 ms, on the utility timers' thread
    virtual void OnSlowMaintenanceTimer() {}                // every 10 s, on a thread that may wait for disks
    virtual std::string DescribeAudio() { return ""; }  // for "systemctl status"; also on the utility timers' thread
    virtual void OnOtherUtilityTimer(CUtilityTimer& /*timer*/) {}
    virtual void OnTimeDateEvent() {}  // the local time has jumped

    // --- Servers and pages -------------------------------------------------------------------------------------------
    virtual void OnTcpServerOptions(CNfTcpServerInitStruct& /*options*/) {}
    virtual void OnHttpOptions(CNfHttpOptions& /*options*/) {}
    virtual void OnHttpStatusOptions(CNfPbHttpStatusSetup& /*setup*/) {}
    virtual void OnHttpWhitelistChanged(const CIpWhitelist& /*list*/) {}  // any thread
    virtual void OnProcBaseInitDone() {}

    // Between the items of the status pages.
    virtual void OnSystemInfoBegin(int /*itemsPerColumn*/) {}
    virtual void OnSystemInfoAfterCpu() {}
    virtual void OnSystemInfoAfterRam() {}
    virtual void OnSystemInfoAfterUptime() {}
    virtual void OnSystemInfoAfterBuildTime() {}
    virtual void OnSystemInfoAfterHost() {}
    virtual void OnSystemInfoAfterCommands() {}
    virtual void OnSystemInfoEnd() {}
    virtual void OnCpuCoresDeclared() {}
    virtual void OnNetworkInfoEnd() {}
    virtual void OnDeviceStatusDeclared(CNfPbAudio& /*device*/) {}
    virtual void OnIoStatusDeclared() {}

    // --- Sleep and power: any thread ---------------------------------------------------------------------------------
    virtual bool IsPowerOffAllowed() { return true; }
    virtual void OnPowerOff() {}
    virtual void OnPowerSleep() {}
    virtual void OnPowerWake() {}

    // --- The end -----------------------------------------------------------------------------------------------------
    virtual void OnBeforeQuit() {}
    virtual void OnPrimeKill() {}  // asks the product's threads to end and waits for none; any thread
    virtual bool KeepDevicesOnPrimeKill() { return false; }
    virtual void OnStateSaved() {}
    virtual void OnShutdown() {}  // audio and servers have stopped
    virtual void OnCloseNfCfg(CNfBuilder& /*config*/) {}
    virtual void OnBeforeDestroyNfCfg() {}
    virtual void OnAfterDestroyNfCfg() {}
    virtual void OnAfterQuit() {}
    virtual void StopForUpdate() = 0;    // leaves audio and hardware to an updater
    virtual void OnForceTerminate() {}   // the process ends at once; must not wait for anything
    virtual void OnFreezeTerminate() {}  // likewise, from the freeze watchdog
};
