#include "nftcp/server/NfTcpServer.h"

#include <algorithm>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/packages/ThreadServer.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/server/NfTcpSrvConn.h"
#include "nftcp/server/NfTcpSrvUpdates.h"
#include "nftcp/server/audio/NfTcpAudioSrvMgr.h"
#include "nftcp/server/vis/NfTcpVisService.h"

namespace {

// Callers that stay silent must not keep the places from those who have a password.
constexpr uint32_t kLoginLimitMs = 15000;
constexpr int kMaxLoginsPerAddress = 3;  // under way at a time; also bounds the rate of guesses

}  // namespace

class CNfTcpServer::Listener : public SimpleComm::CThreadServer<CNfTcpSrvConn, CNfTcpServer> {
public:
    explicit Listener(CNfTcpServer& server) : CThreadServer(server), server_(server) { SetUseSendThread(true); }

    bool connectionAccepted(std::unique_ptr<SimpleComm::CClient> client) override {
        const bool hasRoom = CNfTcpSrvConn::IsLocalCaller(*client) || server_.HasRoomFor(client->GetHost());
        return hasRoom && CThreadServer::connectionAccepted(std::move(client));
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
        auto listener = std::make_unique<Listener>(*this);
        if (!listener->Bind(settings_.basePort + i, address)) continue;
        LogStep("Listen");
        if (!listener->Listen()) continue;  // another program has bound the port at the same moment
        listener->SetMaxConnections(settings_.maxConnections);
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
    return listener_ && listener_->connectionAccepted(std::move(client));
}

bool CNfTcpServer::HasRoomFor(const std::string& host) {
    const CGrabSimpleMutex guard(&lock_, "HasRoomFor");
    const auto outside = std::ranges::count_if(connections_, [](const auto* other) { return !other->IsLocal(); });
    const auto loggingIn = std::ranges::count_if(
        connections_, [&host](const auto* other) { return other->GetHost() == host && !other->IsLoggedIn(); });
    const bool takesLastPlace = settings_.maxConnections > 1 && outside >= settings_.maxConnections - 1;
    return !takesLastPlace && loggingIn < kMaxLoginsPerAddress;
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
