#pragma once

#include <cstdint>
#include <string>

#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/text/StringAbbr.h"

class CNfHttpShimCallback;

// Where settings, presets and logs lie.
enum class HomeFolderKind : int {
    Program = 0,     // beside the program
    UserData = 1,    // the user's own data, or the state folder of the service
    CommonData = 2,  // data of all users
};

// Idle: no program sets these fields of the process host's set-up record, so their defaults hold.
// CNfProcBaseInitStruct has the others.
class CNfProcBaseIdleSettings {
public:
    virtual ~CNfProcBaseIdleSettings() = default;

    // --- Names ------------------------------------------------------------------------------------------------------
    int32_t productCode = 1;
    std::string identityExtra;                                   // follows what "identify" tells
    CStringAbbr instanceTitle = MakeTitle("Instance 1|Inst 1");  // the shortest names the section of the options
    CStringAbbr instanceTitleMeta = MakeTitle("Instance 1|Inst 1");

    // --- Files ------------------------------------------------------------------------------------------------------
    std::string uniqueName;      // begins the names of all files and is the single-instance lock; empty: see below
    int32_t uniqueNameKind = 1;  // 1: name of the program file and the suffix; else: product and host name
    std::string uniqueNameSuffix;
    HomeFolderKind homeFolderKind = HomeFolderKind::UserData;
    bool ignoreIniFolder = false;  // an operator cannot choose another home folder
    std::string settingsCategory = "Processing";
    std::string optionsFileName = "CfgOpt.ini";
    std::string extraOptionsFileName;  // a second file of options; empty: none
    bool freshSettingsFiles = false;   // never goes on with a settings file that is open already

    // --- Remote control and web pages -------------------------------------------------------------------------------
    bool tcpServerOptionA = false;               // dead remote connections time out after tcpServerOptionB
    int32_t tcpServerOptionB = 0;                // ms
    bool tcpServerOptionC = false;               // an empty password admits everybody
    CNfHttpShimCallback* httpOptionA = nullptr;  // rewrites old web addresses of parameters; may be absent
    uint32_t httpOptionB = 0;                    // web pages hide parameters that have other access bits than these
    int32_t httpWhitelistSize = 8;
    bool httpStatusPage = true;

    // --- Configuration tree -----------------------------------------------------------------------------------------
    bool configAudioEnabled = true;
    bool configPresetWritable = true;  // its settings are saved
    bool metaConfigEnabled = false;
    bool tolerateInvalidMetaConfig = false;
    bool showServicePriority = true;
    bool showMiscSettings = true, showIniBase = true, allowTouchGui = true, showDebugConsole = true;
    bool showRemotePortSetting = true, showHttpPortSetting = true, showFlushDelay = true;
    CStringAbbr audioDevicesTitle = MakeTitle("Audio Devices|Audio\nDevices|Audio Devs|Audio\nDevs|Audio");

    // --- Product information for remote clients ---------------------------------------------------------------------
    // Sent as NfProduct::FlagA (tabbed navigation is the default), FlagB (it may be chosen), FlagC and FlagD.
    bool productInfoFlagA = false, productInfoFlagB = true, productInfoFlagC = false, productInfoFlagD = false;
    bool configInfoFlagA = true, configInfoFlagB = false;  // FlagA and FlagB of the configuration tree
    int32_t productInfoValue = 3;

    // --- Status pages -----------------------------------------------------------------------------------------------
    int32_t statusLimitA = 70, statusLimitB = 90;  // processor load in per cent: warning, alarm
    int32_t statusLimitC = 100;                    // free memory in MB
    bool cpuCoreMonitor = true;
    bool showHostName = true, showCurrentUser = true, showLogoStatus = false;

    // --- Audio ------------------------------------------------------------------------------------------------------
    int32_t instanceCount = 1;  // processing instances, each with a list of sound devices
    int32_t audioWatchdogStopMs = 5000;
    int32_t audioWatchdogStallMs = 30000;

    // --- Processor card ---------------------------------------------------------------------------------------------
    bool qm424SharedContext = false;
    bool qm424StartOptionA = true, qm424StartOptionB = true;  // it has a page of its hardware, and of its registers

    // --- Life of the process ----------------------------------------------------------------------------------------
    int32_t restartDelayMs = 2000;
    bool freezeWatchdog = true;
    bool crashRelaunch = false;                        // starts the program again after a crash, unless it is a service
    int32_t recoveryStarts = 3, recoverySeconds = 30;  // so many starts within that time lead to recovery mode
    std::string recoveryFolder = "d:\\recovery\\";
    bool autoBackupOption = false;  // automatic backups come within two minutes, for trying them out
};
