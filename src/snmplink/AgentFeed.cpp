#include "snmplink/AgentFeed.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/net/WhitelistGate.h"
#include "nfcommonlib/net/packages/ThreadServer.h"
#include "platform/net/Socket.h"
#include "platform/text/TextCodec.h"
#include "snmp/agent/LinkProtocol.h"

namespace snmplink {
namespace {

using SimpleComm::CPackage;

constexpr int kMostAgents = 3;
constexpr int kMaxReceivedBytes = 4096;  // agents send nothing

CPackage MakeListStart() {
    CSerialize fields;
    fields.Clear();
    fields.AddInt32(snmp::kFieldVersion, snmp::kLinkVersion);
    return CPackage(snmp::kPackageListStart, fields.GetWritten());
}

CPackage MakeValue(const CNfParameter& parameter, std::optional<int32_t> testValue = {}) {
    CSerialize fields;
    fields.Clear();
    fields.AddString(snmp::kFieldHumanPath, parameter.GetLookupName());
    if (parameter.HoldsText()) {
        fields.AddString(snmp::kFieldText, platform::Utf8FromText(parameter.GetValueText()));
    } else {
        fields.AddInt32(snmp::kFieldInteger, testValue.value_or(parameter.GetValue()));
    }
    return CPackage(snmp::kPackageValue, fields.GetWritten());
}

}  // namespace

// An agent that stops reading is dropped when a send has got nowhere for half a minute.
class CMibwrightSrvConn final : public SimpleComm::CClientThread {
public:
    CMibwrightSrvConn(std::unique_ptr<SimpleComm::CClient> client, CAgentFeed& feed)
        : CClientThread(std::move(client)), feed_(feed) {}
    ~CMibwrightSrvConn() override { feed_.Leave(*this); }

private:
    bool OnConnected() override {
        GetClient()->SetMaxPayload(kMaxReceivedBytes);
        feed_.Join(*this);
        return true;
    }
    void OnDisconnected() override { feed_.Leave(*this); }
    void OnSendError() override { RequestStop(); }
    bool HandlePackage(CPackage&) override { return true; }

    CAgentFeed& feed_;
};

class CAgentFeed::CServer final : public SimpleComm::CThreadServer<CMibwrightSrvConn, CAgentFeed> {
public:
    explicit CServer(CAgentFeed& feed) : CThreadServer(kSnmpAgents, feed) {
        SetUseSendThread(true);
        SetMaxConnections(kMostAgents);
    }

    bool connectionAccepted(std::unique_ptr<SimpleComm::CClient> client) override {
        const std::vector<uint32_t> address = platform::ResolveHost(client->GetHost());
        return !address.empty() && gate_.Admit(address.front()) && CThreadServer::connectionAccepted(std::move(client));
    }

private:
    CWhitelistGate gate_{"SNMP link"};
};

CAgentFeed::CAgentFeed() = default;

CAgentFeed::~CAgentFeed() {
    Stop();
}

bool CAgentFeed::Listen(int port) {
    auto server = std::make_unique<CServer>(*this);
    if (!server->Bind(port) || !server->Listen()) return false;
    port_ = server->GetPort();
    server_ = std::move(server);
    thread_.SetHandler(server_.get());
    return true;
}

void CAgentFeed::Start(std::vector<CNfParameter*> published) {
    published_ = std::move(published);
    thread_.Start();
}

void CAgentFeed::RequestStop() {
    thread_.RequestStop();
    const CGrabSimpleMutex guard(&mutex_, "RequestStop");
    for (CMibwrightSrvConn* const connection : connections_) connection->RequestStop();
}

void CAgentFeed::Stop() {
    thread_.Stop();
    server_.reset();
}

void CAgentFeed::Join(CMibwrightSrvConn& connection) {
    const CGrabSimpleMutex guard(&mutex_, "Join");
    connections_.push_back(&connection);
    connection.sendPackage(MakeListStart());
    for (const CNfParameter* const parameter : published_) connection.sendPackage(MakeValue(*parameter));
}

void CAgentFeed::Leave(CMibwrightSrvConn& connection) {
    const CGrabSimpleMutex guard(&mutex_, "Leave");
    std::erase(connections_, &connection);
}

int CAgentFeed::GetConnectionCount() {
    const CGrabSimpleMutex guard(&mutex_, "GetConnectionCount");
    return static_cast<int>(connections_.size());
}

void CAgentFeed::Send(CPackage package) {
    const CGrabSimpleMutex guard(&mutex_, "Send");
    for (CMibwrightSrvConn* const connection : connections_) connection->sendPackage(package);
}

void CAgentFeed::SendKeepAlive() {
    Send(CPackage(snmp::kPackageKeepAlive));
}

void CAgentFeed::SendValue(const CNfParameter& parameter, std::optional<int32_t> testValue) {
    const CGrabSimpleMutex guard(&mutex_, "SendValue");
    if (!connections_.empty()) Send(MakeValue(parameter, testValue));
}

void CAgentFeed::SendAllValues() {
    for (const CNfParameter* const parameter : published_) SendValue(*parameter);
}

}  // namespace snmplink
