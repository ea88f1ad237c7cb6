#pragma once

#include "aoip/daemons/DaemonParts.h"
#include "aoip/messages/ProtocolText.h"

namespace aoip {

inline constexpr char kAdvdName[] = "advd";

// The engine gives the server and debugsListening. All else is for trying it out by hand.
struct AdvdOptions {
    bool wantsHelp = false;
    bool onlyListens = false;  // neither a server nor advertisements
    bool dumpsMessages = false, dumpsBytes = false;
    bool debug = false, debugsAdvertising = false, debugsAllocation = false, debugsListening = false;
    int firstExcluded = 0, lastExcluded = 0;  // channels that are not advertised
    Endpoint server{kLocalhost, kRoutingPort};
    int allocationTimeoutMs = 21000, allocationPeriodMs = 10000;
    int timeToLive = 128;

    // Eight made-up sources in place of a server's.
    bool isTest = false;
    int testBaseChannel = 1, testShareable = 0, testDelayMs = 0;
    uint32_t testInterface = 0;
};

AdvdOptions ParseAdvdOptions(const Arguments& arguments, CDaemonConsole& console);

}  // namespace aoip
