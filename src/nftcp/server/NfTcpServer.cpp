#include "nftcp/server/NfTcpServer.h"

#include <algorithm>
#include <climits>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/OwnPorts.h"
#include "nfcommonlib/net/StrangerSeats.h"
#include "nfcommonlib/net/packages/ThreadServer.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/server/NfTcpSrvConn.h"
#include "nftcp/server/NfTcpSrvUpdates.h"
#include "nftcp/server/audio/NfTcpAudioSrvMgr.h"
#include "nftcp/server/vis/NfTcpVisService.h"

namespace {

constexpr uint32_t kLoginLimitMs = 15000;
// Places of those who have not logged in yet: more operators than a router will have behind it at once.
constexpr size_t kStrangerSeats = 32;

}  // namespace

class CNfTcpServer::Listener : public SimpleComm::CThreadServer<CNfTcpSrvConn, CNfTcpServer> {
public:
    explicit Listener(CNfTcpServer& server) : CThreadServer(kRemoteControl, server), server_(server) {
        SetUseSendThread(true);
    }

    bool connectionAccepted(std::unique_ptr<SimpleComm::CClient> client) override {
        if (!server_.HasRoomFor(CNfTcpSrvConn::IsLocalCaller(*client))) return false;
        const bool isTaken = CThreadServer::connectionAccepted(std::move(client));
        server_.DropSurplusStrangers();
        return isTaken;
    }

private:
    void periodic() override {
        server_.DropLateLogins();
        CThreadServer::periodic();
    }

    CNfTcpServer& server_;
};

CNfTcpServer::CNfTcpServer() = default;

CNfTcpServer::~CNfTcpServer() {
    Shutdown();
}

// --- Life ------------------------------------------------------------------------------------------------------------

void CNfTcpServer::AddStreamService(std::unique_ptr<CNfTcpStreamService> service) {
    streamServices_.push_back(std::move(service));
}

void CNfTcpServer::LogStep(const char* step) const {
    if (settings_.log) settings_.log->Log(kLogDebug, "NfTcpServer::Init %s", step);
}

bool CNfTcpServer::Init(const CNfTcpServerInitStruct& settings) {
    if (listener_) return false;
    settings_ = settings;
    login_.SetRules(settings);
    LogStep("Validate");
    if (!settings_.objectMgr) return false;
    LogStep("Binding");
    if (!Bind()) return false;
    LogStep("InitAudioSrvMgr");
    AddStreamService(std::make_unique<CNfTcpVisService>(GetTree()));
    AddStreamService(std::make_unique<CNfTcpAudioSrvMgr>(GetTree(), settings_.log));
    LogStep("StartThread");
    thread_.SetHandler(listener_.get());
    thread_.SetPriority(serverThreadSettings.networkPriority);
    if (thread_.Start() != 0) return false;
    port_ = listener_->GetPort();
    LogStep("Done");
    return true;
}

bool CNfTcpServer::Bind() {
    const uint32_t address = settings_.isLocalOnly ? ParseIpAddressMask(kNfTcpLocalHost) : 0;
    for (int i = 0; i < settings_.portCount; ++i) {
        if (i > 0 && !FindPortOwner(settings_.basePort + i).empty()) continue;
        auto listener = std::make_unique<Listener>(*this);
        if (!listener->Bind(settings_.basePort + i, address)) continue;
        LogStep("Listen");
        if (!listener->Listen()) continue;  // another program has bound the port at the same moment
        if (settings_.maxConnections != 0)
            listener->SetMaxConnections(settings_.maxConnections + static_cast<int>(kStrangerSeats) + kMostEnding);
        listener_ = std::move(listener);
        return true;
    }
    return false;
}

void CNfTcpServer::PrimeKill() {
    thread_.RequestStop();
    if (listener_) listener_->primeKill();
    for (const auto& service : streamServices_) service->PrimeKill();
}

void CNfTcpServer::Shutdown() {
    port_ = 0;
    PrimeKill();
    thread_.Stop();
    listener_.reset();
    streamServices_.clear();
}

// --- Connections -----------------------------------------------------------------------------------------------------

bool CNfTcpServer::hasConnectionTo(const std::string& host, int port) {
    return listener_ && listener_->hasConnectionTo(host, port);
}

bool CNfTcpServer::connectionAccepted(std::unique_ptr<SimpleComm::CClient> client) {
    const bool isTaken = listener_ && listener_->connectionAccepted(std::move(client));
    thread_.Wake();  // looks after it from now on
    return isTaken;
}

bool CNfTcpServer::HasRoomFor(bool isLocal) {
    const CGrabSimpleMutex guard(&lock_, "HasRoomFor");
    return CountFreePlaces(isLocal) > 0;
}

bool CNfTcpServer::TakePlace(CNfTcpSrvConn& connection, int accessLevel) {
    const CGrabSimpleMutex guard(&lock_, "TakePlace");
    if (CountFreePlaces(connection.IsLocal()) <= 0) return false;
    connection.SetLoggedIn(accessLevel);
    return true;
}

// Strangers take none. The lock is held.
int CNfTcpServer::CountFreePlaces(bool isLocal) const {
    if (settings_.maxConnections == 0) return INT_MAX;
    const auto taken = std::ranges::count_if(connections_, [isLocal](const auto* connection) {
        return connection->IsLoggedIn() && (isLocal || !connection->IsLocal());
    });
    const bool keepsOne = !isLocal && settings_.maxConnections > 1;
    return settings_.maxConnections - keepsOne - static_cast<int>(taken);
}

void CNfTcpServer::DropSurplusStrangers() {
    const CGrabSimpleMutex guard(&lock_, "DropSurplusStrangers");
    std::vector<CNfTcpSrvConn*> strangers;
    std::vector<uint32_t> addresses;
    for (CNfTcpSrvConn* const connection : connections_) {
        if (connection->IsLoggedIn() || connection->IsEnding()) continue;
        strangers.push_back(connection);
        addresses.push_back(ParseIpAddressMask(connection->GetHost()));
    }
    for (const size_t leaving : ChooseWhoLeaves(addresses, kStrangerSeats)) strangers[leaving]->Drop();
}

void CNfTcpServer::DropLateLogins() {
    const CGrabSimpleMutex guard(&lock_, "DropLateLogins");
    for (CNfTcpSrvConn* const connection : connections_) {
        if (!connection->IsLoggedIn() && connection->GetAgeMs() > kLoginLimitMs) connection->Drop();
    }
}

// Also whoever is logging in at this moment: the old password may have been found good already.
void CNfTcpServer::SetPassword(int level, const std::string& text, const CNfParameterCallback* sender) {
    const CGrabSimpleMutex guard(&lock_, "SetPassword");
    if (!login_.SetPassword(level, text)) return;
    const auto* const updates = dynamic_cast<const CNfTcpSrvUpdates*>(sender);
    const int accessLevel = level == 0 ? settings_.administratorLevel : level;
    for (CNfTcpSrvConn* const connection : connections_) {
        const bool isConcerned = !connection->IsLoggedIn() || connection->GetAccessLevel() == accessLevel;
        const bool hasChangedIt = updates && &updates->GetConnection() == connection;
        if (isConcerned && !hasChangedIt && !login_.IsOpen(connection->IsLocal())) connection->Drop();
    }
}

void CNfTcpServer::AddConnection(CNfTcpSrvConn& connection) {
    const CGrabSimpleMutex guard(&lock_, "AddConnection");
    for (CNfTcpPackageHandler* const handler : packageHandlers_) connection.AddPackageHandler(handler);
    connections_.push_back(&connection);
}

void CNfTcpServer::RemoveConnection(CNfTcpSrvConn& connection) {
    const CGrabSimpleMutex guard(&lock_, "RemoveConnection");
    std::erase(connections_, &connection);
}

void CNfTcpServer::AddPackageHandler(CNfTcpPackageHandler* handler) {
    const CGrabSimpleMutex guard(&lock_, "AddPackageHandler");
    packageHandlers_.push_back(handler);
}

int CNfTcpServer::GetRemoteConnectionCount() {
    const CGrabSimpleMutex guard(&lock_, "GetRemoteConnectionCount");
    return static_cast<int>(std::ranges::count_if(
        connections_, [](const auto* connection) { return connection->IsLoggedIn() && !connection->IsFrontPanel(); }));
}

bool CNfTcpServer::AskFrontPanel(NfTcpFrontPanelCode code) {
    const CGrabSimpleMutex guard(&lock_, "AskFrontPanel");
    const auto panel = std::ranges::find_if(
        connections_, [](const auto* connection) { return connection->IsFrontPanel() && !connection->IsFinished(); });
    return panel != connections_.end() && (*panel)->SendPackage(NfTcpPackage(eNfTcp_FrontPanelSettingsRequest, {code}));
}
