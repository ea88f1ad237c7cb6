#pragma once

#include <string>

#include "nftcp/protocol/NfTcpProtocol.h"

class CNfParameter;

// Where a client connects to, and how.
struct CNfTcpConnectInfo {
    static constexpr int kFullClient = 1;

    int port = kNfTcpDefaultPort;        // of the engine, or to listen on
    std::string host = kNfTcpLocalHost;  // when listening: who may call, as "10.0.*.*" or "10.0.0.0/255.255.0.0"
    bool listen = false;                 // waits for the engine to call
    std::string password;
    int audioCodecWish = 0;  // 0 none, 2 lossless, 3 lossy
    bool audioEnabled = true;
    bool statisticsVisible = true;
    bool roundTripClock = true;      // measures the clock offset even to 127.0.0.1, where both ends have one clock
    int forcedBandwidth = 0;         // bytes per second in place of the benchmark; 0 measures
    bool compatibilityTest = false;  // insists on the items of the snapshot in one fixed order
    bool frontPanel = false;         // this client drives the appliance's front panel
    bool idlePriority = false;       // of the update thread

    // --- Idle: no program sets these, so their defaults hold ---
    int mode = kFullClient;  // with any other, the link is up as soon as the socket is, and nothing is sent
    CNfParameter* linkedAudioBuffer = nullptr;  // the monitoring audio's buffer time is a link to it
};
