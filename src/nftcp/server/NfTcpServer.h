#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nftcp/protocol/files/NfTcpFile.h"
#include "nftcp/server/NfTcpFrontPanel.h"
#include "nftcp/server/NfTcpLogin.h"
#include "nftcp/server/NfTcpStreamService.h"

class CLogMgrClient;
class CNfObjectServer;
class CNfParameterCallback;
namespace SimpleComm {
class CClient;
}

struct CNfTcpServerInitStruct : CNfTcpLoginRules {
    CNfObjectServer* objectMgr = nullptr;  // a finalised tree that outlives the server
    CLogMgrClient* log = nullptr;          // for the steps of the start
    int basePort = 6000;                   // 0 lets the system choose
    int portCount = 100;                   // tried one after the other
    bool isLocalOnly = false;              // listens on 127.0.0.1 alone
    int maxConnections = 8;                // logged in; one of them is kept for 127.0.0.1; 0: no limit
    bool hasOwnTimeout = false;            // for a send that gets nowhere; else 30 s
    int timeoutMs = 0;
    uint32_t minClientVersion = 0;
    // The pause before the snapshot, which lets the machine come to rest for the benchmark. With 0 the whole handshake
    // goes without pauses.
    uint32_t handshakeSettleMs = 500;
};

// The engine's remote-control server: clients log in, get a copy of the tree, and from then on both sides see every
// change. Its owner's thread starts and ends it; the other operations may be called from any thread in between.
class CNfTcpServer : public CNfTcpFileCallbackManager {
public:
    CNfTcpServer();
    ~CNfTcpServer();

    void AddStreamService(std::unique_ptr<CNfTcpStreamService> service);  // before Init
    [[nodiscard]] bool Init(const CNfTcpServerInitStruct& settings);      // false when it gets no port
    void PrimeKill();  // asks everything to end and waits for nothing
    void Shutdown();

    int GetPort() const { return port_; }  // 0 when it does not run
    int GetRemoteConnectionCount();        // of clients that have logged in, without front panels
    // A new one ends the links that the old one had let in, but for that of the client that has sent it.
    void SetPassword(int level, const std::string& text, const CNfParameterCallback* sender = nullptr);
    bool IsPasswordSet() const { return login_.IsPasswordSet(); }
    // For the connections that are made from now on. The handler must outlive them.
    void AddPackageHandler(CNfTcpPackageHandler* handler);

    [[nodiscard]] bool GetFrontPanelSettings(uint32_t timeoutMs, std::vector<std::string>& settings) {
        return frontPanel_.GetSettings(timeoutMs, settings);
    }
    [[nodiscard]] bool ReloadFrontPanel(uint32_t timeoutMs) { return frontPanel_.Reload(timeoutMs); }

    // For connections that the engine opens itself, and that it then serves like any other.
    bool hasConnectionTo(const std::string& host, int port);
    bool connectionAccepted(std::unique_ptr<SimpleComm::CClient> client);  // false when there is no room

    // For its connections.
    const CNfTcpServerInitStruct& GetSettings() const { return settings_; }
    CNfObjectServer& GetTree() const { return *settings_.objectMgr; }
    CNfTcpLogin& GetLogin() { return login_; }
    CNfTcpFrontPanel& GetFrontPanel() { return frontPanel_; }
    const CNfTcpStreamServices& GetStreamServices() const { return streamServices_; }
    void AddConnection(CNfTcpSrvConn& connection);
    void RemoveConnection(CNfTcpSrvConn& connection);
    [[nodiscard]] bool TakePlace(CNfTcpSrvConn& connection, int accessLevel);  // among those who have logged in

private:
    class Listener;

    bool Bind();
    bool HasRoomFor(bool isLocal);
    int CountFreePlaces(bool isLocal) const;
    void DropSurplusStrangers();
    void DropLateLogins();
    bool AskFrontPanel(NfTcpFrontPanelCode code);
    void LogStep(const char* step) const;

    CNfTcpServerInitStruct settings_;
    CNfTcpLogin login_;
    CNfTcpFrontPanel frontPanel_{[this](NfTcpFrontPanelCode code) { return AskFrontPanel(code); }};
    CNfTcpStreamServices streamServices_;
    std::atomic<int> port_{0};

    CSimpleMutex lock_{"CNfTcpServer::mutexConnList"};  // of the two lists
    std::vector<CNfTcpSrvConn*> connections_;
    std::vector<CNfTcpPackageHandler*> packageHandlers_;

    std::unique_ptr<Listener> listener_;  // owns the connections
    CSimpleThread thread_{"CNfTcpServer::thread"};
};
