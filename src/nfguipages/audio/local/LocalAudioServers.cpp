#include "nfguipages/audio/local/LocalAudioServers.h"

#include <climits>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/net/Socket.h"

namespace nfgui {
namespace {

constexpr int kStatusMs = 6773;
constexpr int kMostConnections = 8;

constexpr NfRow Readout(const char* key, const char* title, int type) {
    return {.key = key,
            .title = title,
            .control = nftext,
            .type = type,
            .max = INT_MAX,
            .set = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::ReadOnly};
}

constexpr NfRow kHostRows[] = {
    NfGroup("host_info", "Host Info|Host\nInfo|Host"),
    NfLabel("localaudio_status_title", "Farview Host Information|Farview Host Info|Farview Host"),
    Readout("localaudio_status_hostname", "Host Name", nfstring),
    Readout("localaudio_status_ip", "IP", nfstring),
    Readout("localaudio_status_tcp_port", "TCP Port: %.0f", nfint),
    Readout("localaudio_status_http_port", "HTTP Port: %.0f", nfint),
    NfGroup("nfpb_outbound", "Outbound Connection|Outbound\nConnection|Outbound Conn|O/b Conn|O/b\nConn|O/b Con"),
};

}  // namespace

void CLocalAudioServers::Declare(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings) {
    CNfTableDeclarer(tree, nullptr).Declare(kHostRows);
    tree.FindParameterInCurrentCore("localaudio_status_hostname")->SetQuiet(platform::HostName());
    address_ = tree.FindParameterInCurrentCore("localaudio_status_ip");
    serverPort_ = tree.FindParameterInCurrentCore("localaudio_status_tcp_port");
    webPort_ = tree.FindParameterInCurrentCore("localaudio_status_http_port");

    // Only the operator at this window decides whom this computer calls.
    const int first = tree.GetParameterCount();
    for (int i = 0; i < settings.outboundConnectionCount; ++i) outbound_.emplace_back().Init(tree, i);
    for (int i = first; i < tree.GetParameterCount(); ++i) {
        tree.GetParameter(i)->userMask = 0;
        tree.GetParameter(i)->Set(NfFlag::WebHidden);
    }
}

void CLocalAudioServers::Start(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings) {
    CNfTcpServerInitStruct server;
    server.objectMgr = &tree;
    server.basePort = settings.serverPort;
    server.isLocalOnly = true;
    server.administratorLevel = 1;  // what has no user mask is for the operator at this window alone
    server.maxConnections = kMostConnections;
    if (server_.Init(server)) {
        for (CNfRevCon& connection : outbound_) connection.AttachTcpServer(server_);
    } else {
        DebugPrintLine("Local Audio: port %i cannot be opened", settings.serverPort);
    }

    const CNfProductInfo& product = tree.GetProductInfo();
    if (!web_.Init({.port = settings.webPort,
                    .objectMgr = &tree,
                    .domain = "Farview Client Audio - " + product.productName.Get(0) + " (" + product.hostName + ")",
                    .isLocalOnly = true})) {
        DebugPrintLine("Local Audio: port %i cannot be opened", settings.webPort);
    }

    if (!address_) return;
    OnTimer(&statusTimer_);
    statusTimer_.SetName("CVoDivLocalAudio::timerStatus");
    statusTimer_.Start(this, kStatusMs);
}

void CLocalAudioServers::Stop() {
    statusTimer_.Stop();
    web_.PrimeKill();
    server_.PrimeKill();
    for (CNfRevCon& connection : outbound_) connection.Quit();
    server_.Shutdown();
    web_.Stop();
}

void CLocalAudioServers::OnTimer(CUtilityTimer* /*timer*/) {
    std::string address;
    GetHostIpMac(nullptr, &address, nullptr);
    address_->SetText(address);
    serverPort_->SetRaw(GetServerPort());
    webPort_->SetRaw(GetWebPort());
}

}  // namespace nfgui
