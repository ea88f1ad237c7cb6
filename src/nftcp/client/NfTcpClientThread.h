#pragma once

#include <array>
#include <atomic>
#include <string>

#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/net/packages/ClientThread.h"
#include "nfcommonlib/timers/UtilityTimer.h"

class CNfTcpClient;
class CNfTcpClientStatus;

// One connection of a client, from its first byte to its last: login, handshake, benchmark, clock and statistics. What
// concerns the tree it passes on to the client.
class CNfTcpClientThread : public SimpleComm::CClientThread, private CUtilityTimerCallback {
public:
    explicit CNfTcpClientThread(CNfTcpClient& client);
    ~CNfTcpClientThread() override { Stop(); }

    bool HasHandshakeStalled() const;  // any thread

private:
    bool IsClientAllowed(const std::string& host, int port) override;
    bool OnConnected() override;
    void OnConnectFailed(const std::string& error) override;
    void OnDisconnected() override;
    bool HandlePackage(SimpleComm::CPackage& package) override;

    // Each answers whether the link lives on.
    bool HandleLoginPackage(const SimpleComm::CPackage& package);
    bool HandleLinkPackage(const SimpleComm::CPackage& package);
    bool OnChallenge(const SimpleComm::CPackage& package);
    bool OnRefusal(const SimpleComm::CPackage& package);
    bool OnServerInfo(const SimpleComm::CPackage& package);
    bool OnSnapshot(const SimpleComm::CPackage& package);
    bool OnBenchmarkResult(const SimpleComm::CPackage& package);
    bool OnClockSync(const SimpleComm::CPackage& package);
    bool OnFrontPanelRequest(const SimpleComm::CPackage& package);
    bool SendPing(const char* whatArrived, int bytes);
    bool SendOrFail(SimpleComm::CPackage package, const char* error);

    void OnTimer(CUtilityTimer* timer) override;
    void KeepClock();
    bool ListenForEngine();  // true when it has been quiet for so long that it is to be asked
    void ShowDownloadRate();

    CNfTcpClient& client_;
    CNfTcpClientStatus& status_;
    std::atomic<platform::TickMs> lastHandshakeActivity_{0};
    std::atomic<int64_t> sessionStartUs_{0};  // 0 until it is connected
    bool hasServerInfo_ = false;
    int quietTicks_ = 0;  // of the clock timer
    CAverager downloadRate_;
    std::array<CUtilityTimer, 4> timers_;
};
