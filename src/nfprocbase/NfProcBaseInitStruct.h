#pragma once

#include "nfprocbase/NfProcBaseIdleSettings.h"

// What the engine says about itself. Filled once in SetupProcBase, read by everybody afterwards. The base has what else
// could be said, with the values that hold.
class CNfProcBaseInitStruct : public CNfProcBaseIdleSettings {
public:
    CStringAbbr productName;
    std::string identityName;  // what "identify" tells; empty: the product's name
    std::string version = "0.1";
    bool createQm424Card = false;  // the appliance has a processor card

    int32_t remotePort = 7300;     // 0: no remote control
    int32_t httpPort = 7380;       // 0: no web pages
    int32_t configRemotePort = 0;  // of a server for the configuration tree alone
    int32_t outboundConnectionCount = 0;

    bool configModeAllowed = true;  // without an option file only the configuration is offered, else defaults hold
    bool recoveryAllowed = false;   // a service that cannot start offers recovery mode

    // Of the status pages.
    bool offerLogDownload = false, showSoftwareUpdatePlaceholder = false;
    bool ioStatusWithMonitorOut = true;
    int32_t cpuCoreThresholdA = 70, cpuCoreThresholdB = 90;  // load of a core in per cent: warning, alarm
};
