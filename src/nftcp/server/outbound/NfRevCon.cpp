#include "nftcp/server/outbound/NfRevCon.h"

#include <cstdlib>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcp/server/NfTcpServer.h"

namespace {

constexpr int kPasswordCheckMs = 2000;

constexpr int kReady = 0, kNoPassword = 1, kNoServer = 2;
constexpr NfChoiceRow kObstacles[] = {
    {"OK", kReady}, {"No Password Set|No Password", kNoPassword}, {"Remote Port Closed|No Port", kNoServer}};
constexpr NfRow kHost = {.key = "revcon_host_{i}", .title = "Host", .control = nfedit, .type = nfstring};
constexpr NfRow kEnable = {
    .key = "revcon_enable_{i}", .title = "Connect", .control = nftoggle, .set = NfFlag::BreakAfter};
constexpr NfRow kObstacle = {.key = "revcon_grayout_{i}",
                             .control = nfmultistring,
                             .max = kNoServer,
                             .value = kNoServer,
                             .choices = kObstacles,
                             .set = NfFlag::NoLoad | NfFlag::NoSave,
                             .clear = NfFlag::Visible};

std::string TitleOf(ReverseConnState state, int seconds) {
    switch (state) {
        case ReverseConnState::NoTarget:
            return "Connect";
        case ReverseConnState::Connecting:
            return "Connecting";
        case ReverseConnState::Connected: {
            const std::string time = seconds > 0 ? FormatString(" [%02i:%02i]", seconds / 60, seconds % 60) : "";
            return "Connected" + time + "|Conn" + time;
        }
        case ReverseConnState::Waiting:
            return FormatString("Waiting (%i)", seconds);
        case ReverseConnState::Failed:
            return "No Connection|No Conn";
        default:
            return "Invalid";
    }
}

}  // namespace

void CNfRevCon::Init(CNfBuilder& tree, int index) {
    host_ = tree.AddParameter(NfMakeParameter(kHost, this, index));
    enable_ = tree.AddParameter(NfMakeParameter(kEnable, this, index));
    obstacle_ = tree.AddParameter(NfMakeParameter(kObstacle, this, index));
    for (CNfParameter* const parameter : {host_, enable_}) parameter->userMask = 0;  // it makes the engine call others
    host_->AddAutoGrayCondition(NfGray::NotEqual, enable_, 0);
    host_->AddAutoGrayCondition(NfGray::NotEqual, obstacle_, kReady);
    enable_->AddAutoGrayCondition(NfGray::NotEqual, obstacle_, kReady);
}

void CNfRevCon::AttachTcpServer(CNfTcpServer& server) {
    server_ = &server;
    connection_.Start(server, *this);
    OnTimer(&timer_);
    timer_.SetName("CNfRevCon::timer");
    timer_.Start(this, kPasswordCheckMs);
}

void CNfRevCon::StopRequest() {
    timer_.Suspend();
    connection_.RequestStop();
}

void CNfRevCon::Quit() {
    timer_.Stop();
    connection_.Stop();
}

void CNfRevCon::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    const bool isValue = kind == NfKind::Changed || kind == NfKind::ClientChanged || kind == NfKind::Loaded;
    if (!isValue || parameter != enable_) return;
    const std::string target = enable_->GetValue() != 0 ? host_->GetValueText() : "";
    const size_t colon = target.find(':');
    const long port = colon != std::string::npos ? std::strtol(target.c_str() + colon + 1, nullptr, 10) : 0;
    connection_.SetTarget(TrimmedCopy(target.substr(0, colon)),
                          port > 0 && port <= 0xFFFF ? static_cast<int>(port) : 0);
}

void CNfRevCon::OnReverseConnState(SCReverseConn&, ReverseConnState state, int seconds) {
    enable_->SetTitle(this, MakeTitle(TitleOf(state, seconds).c_str()));
}

void CNfRevCon::OnTimer(CUtilityTimer*) {
    obstacle_->SetValue(this, server_->IsPasswordSet() ? kReady : kNoPassword);
}
