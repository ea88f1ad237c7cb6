#pragma once

#include <optional>
#include <string>

#include "nfprocbase/NfProcBaseIdleHooks.h"

class CIpWhitelist;
class CNfProcBaseInitStruct;
struct CLogMgrConfig;
struct CNfHttpOptions;
struct CNfPbHttpStatusSetup;
struct CNfProductInfo;
struct PreInitTimeDateRecord;

// What the engine adds to the process host, in the order in which it is asked. All run on the thread that starts or
// stops the process, except where noted. The base has what could be asked too, and no program answers.
class CNfProcBaseHooks : public CNfProcBaseIdleHooks {
public:
    // --- First steps: no folder and no log yet -----------------------------------------------------------------------
    virtual bool SetupProcBase(CNfProcBaseInitStruct& /*setup*/) { return true; }
    virtual std::string GetConsoleName() { return "NfProcBase"; }
    virtual void OnLogManagerSettings(CLogMgrConfig& /*settings*/) {}
    // Title of the window that takes messages of other programs; a service has none.
    virtual std::string GetUtilityWindowNames() { return "NfProcBase utility window"; }
    // True: the zone is put right before the logs are opened. The home folder is known by then.
    virtual bool GetPreInitTimeDate(PreInitTimeDateRecord& /*record*/) { return false; }

    // --- Configuration tree ------------------------------------------------------------------------------------------
    virtual bool OpenCfgOptionFile() = 0;                                           // true when it was read
    virtual void OnAudioListCreated(CNfPbAudioList& /*list*/, int /*instance*/) {}  // adds channel sets and devices
    virtual void DeclareProductConfigParameters(CNfBuilder& /*config*/, CNfParameterCallback& /*owner*/) {}
    virtual void OnAfterDeviceConfig(CNfBuilder& /*config*/, CNfParameterCallback& /*owner*/) {}

    // --- The engine's tree -------------------------------------------------------------------------------------------
    virtual void OnProductInfo(CNfProductInfo& /*info*/) {}
    // Declares everything and builds the product's blocks. False, with the reason, ends the start.
    virtual bool OnInitFramework(CNfBuilder& /*tree*/, std::string& /*errorText*/) { return true; }
    virtual void PreFinalize(CNfBuilder& /*tree*/) {}
    virtual void PostFinalize(CNfBuilder& /*tree*/) {}  // settings are loaded, owners have heard of them

    // Between the items of the status pages.
    virtual void OnSystemInfoBegin(int /*itemsPerColumn*/) {}
    virtual void OnSystemInfoAfterRam() {}
    virtual void OnSystemInfoAfterBuildTime() {}
    virtual void OnSystemInfoAfterHost() {}
    virtual void OnSystemInfoEnd() {}
    virtual void OnIoStatusDeclared() {}

    // --- Audio -------------------------------------------------------------------------------------------------------
    virtual int GetSampleRate() = 0;                    // Hz, of the programme; any thread
    virtual bool ProductStartAudio() { return false; }  // true: the product does it itself
    virtual bool IsAudioStartAllowed() { return true; }
    virtual bool ProductStopAudio() { return false; }   // true: likewise. May come from the utility timers' thread
    virtual std::string DescribeAudio() { return ""; }  // for "systemctl status"; also on the utility timers' thread

    // --- Timers and web pages ----------------------------------------------------------------------------------------
    virtual int GetShortestTickMs() { return 10; }  // of OnMaintenanceTimer, up to 100; faster ticks are left out
    virtual void OnMaintenanceTimer(int /*intervalMs*/) {}  // 10 to 2000 ms, on the utility timers' thread
    virtual void OnHttpOptions(CNfHttpOptions& /*options*/) {}
    virtual void OnHttpStatusOptions(CNfPbHttpStatusSetup& /*setup*/) {}
    virtual void OnHttpWhitelistChanged(const CIpWhitelist& /*list*/) {}  // any thread
    virtual void OnProcBaseInitDone() {}

    // --- The end -----------------------------------------------------------------------------------------------------
    virtual void OnPowerOff() {}  // of the computer; any thread
    virtual void OnBeforeQuit() {}
    virtual void OnPrimeKill() {}  // asks the product's threads to end and waits for none; any thread
    virtual void OnShutdown() {}   // audio and servers have stopped
    virtual void OnAfterQuit() {}
    virtual void OnFreezeTerminate() {}  // the process hangs and ends at once; must not wait for anything

    // --- Steps that the host takes itself, unless a product overrides them -------------------------------------------
    // A result: the command line is dealt with, and this is the exit status.
    virtual std::optional<int> HandleCommandLine(const std::string& commandLine) = 0;
    virtual std::string GetProgramBaseName() = 0;
    virtual void CreateGlobalTcpConsole() = 0;  // for everything that DebugPrintf prints
    virtual bool OpenAltCfgOptionFile() = 0;    // true when it was read
    virtual void DeclareConfigMenu(CNfBuilder& config) = 0;
    virtual void CreateProcessorCard(CNfBuilder& /*config*/) {}
    virtual void StopForUpdate() = 0;  // leaves audio and hardware to an updater
};
