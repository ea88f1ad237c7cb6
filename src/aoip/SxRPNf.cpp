#include "aoip/SxRPNf.h"

#include <algorithm>
#include <utility>

#include "aoip/SxRecvNf.h"
#include "aoip/SxSendNf.h"
#include "aoip/routing/SxAdvListMgrNf.h"
#include "aoip/routing/SxRP.h"
#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/AddressTexts.h"

namespace aoip {

namespace {

constexpr int kMaintenanceMs = 333, kSettleTicks = 5;

StatusText PortStatus(const char* what, int port, int wanted) {
    if (port == wanted) return {Variants({"%s: Port %i"}, what, port), colour::kGood};
    if (port == 0) return {Variants({"%s: Port %i not available", "%s: No port %i"}, what, wanted), colour::kCaution};
    return {Variants({"%s: Port %i (%i not available)", "%s: Port %i"}, what, port, wanted), colour::kNotice};
}

}  // namespace

CSxRPNf::CSxRPNf() : sourceLists_(std::make_unique<CSxAdvListMgrNf>()), server_(std::make_unique<CSxRP>(*this)) {}

CSxRPNf::~CSxRPNf() {
    timer_.Stop();
    server_->Quit();
}

// --- Life ---

void CSxRPNf::Init(const Settings& settings) {
    settings_ = settings;
    CNfBuilder& tree = *settings.tree;
    for (const int kind : {kStreamStandard, kStreamSurround, kStreamMpx}) {
        if (kind == kStreamStandard || UsesStreamKind(kind)) lists_[kind] = tree.GetSxSrcList(kind);
    }
}

bool CSxRPNf::UsesStreamKind(int kind) {
    for (const bool receive : {true, false}) {
        for (int i = 0; const CSxChBase* const channel = GetChannel(receive, i); ++i) {
            if (std::min<int>(channel->GetStreamKind(), kStreamMpx) == kind) return true;
        }
    }
    return false;
}

void CSxRPNf::CreateStatus() {
    const CChannelPage page(*settings_.tree, nullptr, "sxrp");
    portLabel_ = page.Add(LabelRow("_status", "sxrp_status", "Routing: Off"));
    webLabel_ = page.Add(LabelRow("_web_status", "sxrp_web_status", "Device Page: Off"));
}

CSxRPNf_GPO_Params& CSxRPNf::AddGpoParams() {
    CSxRPNf_GPO_Params& params = gpoParams_.emplace_back();
    params.Create(static_cast<int>(gpoParams_.size()) - 1);
    return params;
}

void CSxRPNf::Start() {
    log_.Log(kLogDebug, "SxRPNf - InitAdvListMgr");
    sourceLists_->Init(lists_);
    log_.Log(kLogDebug, "SxRPNf - Init SXRP");
    server_->Configure({settings_.gpio, settings_.protocolPort, settings_.fallbackBasePort, settings_.webAnswerPort,
                        settings_.daemonDelayMs});
    log_.Log(kLogDebug, "SxRPNf - Init MaintenanceTimer");
    timer_.SetName("CSxRPNf::timerMaintenance");
    timer_.Start(this, kMaintenanceMs);
}

void CSxRPNf::PrimeKill() {
    log_.Log(kLogDebug, "SxRpNf PrimeKill");
    server_->PrimeKill();
    sourceLists_->PrimeKill();
    timer_.Suspend();
}

void CSxRPNf::Quit() {
    log_.Log(kLogDebug, "SxRpNf Quit");
    server_->Quit();
    sourceLists_->Quit();
    timer_.Stop();
}

void CSxRPNf::WakeServer() {
    server_->Wake();
}

int CSxRPNf::GetPort() const {
    return server_->GetPort();
}

// --- The address ---

// A burst of changes reopens the streams' sockets once.
void CSxRPNf::SetNetworkConfig(const SxNetworkConfig& config) {
    {
        const std::lock_guard lock(networkMutex_);
        network_ = config;
        countdown_ = std::max(countdown_, config.address != 0 ? kSettleTicks : 1);
    }
    server_->SetIpAddress(config.address);
}

std::optional<SxNetworkConfig> CSxRPNf::GetNetwork() {
    const std::lock_guard lock(networkMutex_);
    return network_;
}

void CSxRPNf::OnTimer(CUtilityTimer* /*timer*/) {
    ApplySettledAddress();
    if (!portLabel_) return;
    Show(*portLabel_, PortStatus("Routing", GetPort(), settings_.protocolPort));
    if (const int wanted = server_->GetWantedWebAnswerPort())
        Show(*webLabel_, PortStatus("Device Page", server_->GetWebAnswerPort(), wanted));
}

void CSxRPNf::ApplySettledAddress() {
    {
        const std::lock_guard lock(networkMutex_);
        if (countdown_ == 0 || --countdown_ > 0) return;
        if (std::exchange(appliedAddress_, network_->address) == network_->address) return;
    }
    std::string errorText;  // a sender that fails has logged it, and is tried again
    if (settings_.receiveManager) settings_.receiveManager->OnNewIp(appliedAddress_);
    if (settings_.sendManager) settings_.sendManager->OnNewIp(appliedAddress_, errorText);
}

// --- Queries ---

CSxChBase* CSxRPNf::GetChannel(bool receive, int index) {
    if (receive) return settings_.receiveManager ? settings_.receiveManager->GetChannel(index) : nullptr;
    return settings_.sendManager ? settings_.sendManager->GetChannel(index) : nullptr;
}

bool CSxRPNf::Query(CSxRP_session* /*context*/, SxQuery kind, CSxRPQueryRequest& request) {
    return AnswerProcess(kind, request) || AnswerSources(kind, request) || AnswerNetwork(kind, request) ||
           AnswerGpo(kind, request);
}

bool CSxRPNf::AnswerProcess(SxQuery kind, CSxRPQueryRequest& request) const {
    const CNfProductInfo& product = settings_.tree->GetProductInfo();
    CSxSendNf* const senders = settings_.sendManager;
    switch (kind) {
        case SxQuery::MaySave:
            return request.Answer(settings_.host->MaySaveSettings());
        case SxQuery::Save:
            settings_.host->SaveSettings();
            return true;
        case SxQuery::WebPort:
            return request.Answer(settings_.host->GetWebPort());
        case SxQuery::DeviceName:
            return request.Answer(MakeSafeFileNameLower(product.productName.GetIdentifier()));
        case SxQuery::Product:
            return request.Answer(product.productName.GetLongestText());
        case SxQuery::Model:
            return request.Answer(product.modelTitle.GetLongestText());
        case SxQuery::Version:
            return request.Answer(product.version);
        case SxQuery::DestinationCount:
            return request.Answer(settings_.receiveManager ? settings_.receiveManager->GetChannelCount() : 0);
        case SxQuery::SourceCount:
            return request.Answer(senders ? senders->GetChannelCount() : 0);
        case SxQuery::HostName:
            return request.Answer(senders ? senders->GetHostname() : product.hostName);
        case SxQuery::SetHostName:
            if (senders) senders->SetHostname(request.text);
            return request.Answer(senders != nullptr);
        case SxQuery::Icon:
            if (const CNfBitmap* const icon = settings_.tree->FindObjectById(kNfBitmapDeviceIcon))
                request.data = icon->png;
            return true;
        default:
            return false;
    }
}

bool CSxRPNf::AnswerSources(SxQuery kind, CSxRPQueryRequest& request) {
    CSxAdvListStabilizer& stabilizer = sourceLists_->GetStabilizer();
    switch (kind) {
        case SxQuery::PurgeSources:
            stabilizer.Purge();
            return true;
        case SxQuery::DeleteTerminals:
            stabilizer.DeleteTerminals(request.terminals, request.argument != 0);
            return true;
        case SxQuery::AddSource:
            return request.Answer(stabilizer.Add(*request.source));
        default:
            return false;
    }
}

bool CSxRPNf::AnswerNetwork(SxQuery kind, CSxRPQueryRequest& request) {
    const std::optional<SxNetworkConfig> known = GetNetwork();
    const SxNetworkConfig network = known.value_or(SxNetworkConfig{});
    const auto setText = [&](CNfParameter* edit) { return request.Answer(edit && edit->SetText(request.text)); };
    switch (kind) {
        case SxQuery::HasNetwork:
            return request.Answer(known.has_value());
        case SxQuery::Address:
            return request.Answer(network.address != 0 ? FormatIpAddress(network.address) : "");
        case SxQuery::Link:
            return request.Answer(network.hasLink && network.hasLink());
        case SxQuery::HasDhcp:
            return request.Answer(network.dhcp != nullptr);
        case SxQuery::IsDhcpOn:
            return request.Answer(network.dhcp ? network.dhcp->GetValue() : 0);
        case SxQuery::SetDhcp:
            return request.Answer(network.dhcp && network.dhcp->SetRaw(request.argument != 0));
        case SxQuery::SetAddress:
            return setText(network.addressEdit);
        case SxQuery::SetNetmask:
            return setText(network.netmaskEdit);
        case SxQuery::SetGateway:
            return setText(network.gatewayEdit);
        case SxQuery::ApplyNetwork:
            if (network.apply) network.apply->TriggerCommand(nullptr);
            return true;
        default:
            return false;
    }
}

bool CSxRPNf::AnswerGpo(SxQuery kind, CSxRPQueryRequest& request) const {
    const bool isName = kind == SxQuery::GpoName || kind == SxQuery::SetGpoName;
    if (!isName && kind != SxQuery::GpoSource && kind != SxQuery::SetGpoSource) return false;
    if (request.argument < 0 || request.argument >= std::ssize(gpoParams_)) return true;
    const CSxRPNf_GPO_Params& params = gpoParams_[request.argument];
    CNfParameter& edit = isName ? params.GetName() : params.GetSourceAddress();
    if (kind == SxQuery::GpoName || kind == SxQuery::GpoSource) return request.Answer(edit.GetValueText());
    return request.Answer(edit.SetText(request.text));
}

}  // namespace aoip
