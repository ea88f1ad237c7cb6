#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/net/packages/ClientThread.h"
#include "nftcp/protocol/NfTcpCompression.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "nftcp/protocol/files/NfTcpFileRecv.h"
#include "nftcp/protocol/files/NfTcpFileSend.h"
#include "nftcp/protocol/files/NfTcpFileTransfer.h"
#include "nftcp/server/NfTcpBenchmark.h"
#include "nftcp/server/NfTcpStreamService.h"
#include "platform/threads/Clock.h"

class CNfTcpServer;
class CNfTcpSrvUpdates;

// One client of the remote-control server, from its first byte to its last:
//
//     handshake request -> challenge -> login -> server information, snapshot -> benchmark -> ready
//
// Packages are handled on its receive thread, one at a time. Everything that is sent goes through a queue with a limit,
// so a client that does not keep up loses its connection and holds up nobody.
class CNfTcpSrvConn : public SimpleComm::CClientThread, public CNfTcpClientInterface {
public:
    CNfTcpSrvConn(std::unique_ptr<SimpleComm::CClient> client, CNfTcpServer& server);
    ~CNfTcpSrvConn() override;

    // Only a caller can be local. Where the engine itself dials 127.0.0.1, anybody may listen, or a tunnel lead
    // anywhere.
    static bool IsLocalCaller(const SimpleComm::CClient& client);

    // --- Any thread ------------------------------------------------------------------------------------------------
    bool IsLocal() const { return isLocal_; }
    bool IsLoggedIn() const { return state_ >= State::Measuring; }
    bool IsEnding() const { return areStreamsAborted_ || IsFinished(); }
    bool IsFrontPanel() const { return isFrontPanel_ && IsLoggedIn(); }
    uint32_t GetAgeMs() const { return platform::TickCount() - createdAt_; }
    void Drop();                         // ends it without waiting
    void SetLoggedIn(int accessLevel) {  // by the server, which has a place for it
        accessLevel_ = accessLevel;
        state_ = State::Measuring;
    }

    // For payloads that are compressed where the link is. None when that fails, which drops the connection.
    std::optional<CNfTcpCompression::Bytes> PackPayload(std::span<const uint8_t> data);
    std::optional<CNfTcpCompression::Bytes> UnpackPayload(std::span<const uint8_t> data);

    bool SendFile(CNfTcpOutgoingFile file, std::string& error) override;
    bool SendPackage(SimpleComm::CPackage package) override;
    int GetLinkRate() const override { return linkRate_; }
    void AddPackageHandler(CNfTcpPackageHandler* handler) override { handlers_.Add(handler); }
    void RemovePackageHandler(CNfTcpPackageHandler* handler) override { handlers_.Remove(handler); }
    void AddFileCallback(CNfTcpFile_Callback* callback) override;
    void RemoveFileCallback(CNfTcpFile_Callback* callback) override;
    int GetRoundTripMs() const override { return 0; }  // the engine never measures it
    int GetAccessLevel() const override { return accessLevel_; }

    void OnSendError() override;

private:
    enum class State { Connected, Challenged, Measuring, Ready };

    bool HandlePackage(SimpleComm::CPackage& package) override;
    void OnDisconnected() override;

    // Each answers whether the connection lives on.
    bool OnHandshakeRequest(const SimpleComm::CPackage& package);
    bool OnLogin(const SimpleComm::CPackage& package);
    bool Refuse(NfTcpRefusal refusal);
    bool SendServerInfo();
    bool SendHandshake();
    bool SendMeasured(SimpleComm::CPackage package);
    bool OnPing(const SimpleComm::CPackage& package);
    bool FinishBenchmark(int rate);
    bool OnFrontPanelAnswer(const SimpleComm::CPackage& package);
    bool Pause(uint32_t ms) { return GetReceiveThread().WaitForStop(ms); }
    void Log(LogLevel level, const char* format, ...) __attribute__((format(printf, 3, 4)));

    CNfTcpServer& server_;
    const bool isLocal_;
    CLogMgrClient log_, eventLog_;
    const platform::TickMs createdAt_ = platform::TickCount();
    std::atomic<State> state_{State::Connected};
    std::atomic<int> accessLevel_{-1};
    std::atomic<int> linkRate_{0};
    std::atomic<bool> isFrontPanel_{false}, isFlooded_{false};
    CNfTcpCompression compression_;

    // Of the receive thread.
    uint32_t challenge_ = 0;
    platform::TickMs sentAt_ = 0;  // the package whose answer is timed
    int sentBytes_ = 0;
    int pingMs_ = 0;
    CNfTcpBenchmark benchmark_;
    std::unique_ptr<CNfTcpSrvUpdates> updates_;  // from the login on

    CNfTcpPackageHandlerList handlers_;
    CNfTcpFileTransfer fileTransfer_;
    CNfTcpFileSend fileSend_{*this};
    CNfTcpFileRecv fileRecv_;
    std::vector<std::unique_ptr<CNfTcpStreamSession>> streams_;
    std::atomic<bool> areStreamsAborted_{false};
};
