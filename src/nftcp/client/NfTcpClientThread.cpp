#include "nftcp/client/NfTcpClientThread.h"

#include <algorithm>

#include "newframeworklib/wire/NfItems.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/client/NfTcpClient.h"
#include "nftcp/protocol/NfTcpAuth.h"

using SimpleComm::CPackage;
using SimpleComm::CPackageReader;
using Line = CNfTcpClientStatus::Line;

namespace {

constexpr int32_t kHandshakeStallMs = 30000;
constexpr int kIdlePriority = -15;
constexpr uint8_t kServerInfoAck = 73;
constexpr size_t kLeastPingBytes = 100;
constexpr int kDownloadRatesAveraged = 3;

enum Timer : uint32_t { ClockTimer, RateTimer, TotalsTimer, DownloadTimer };
constexpr struct {
    const char* name;
    int intervalMs;
} kTimers[] = {
    {"CNfTcpClient::timer", 100},
    {"CNfTcpClient::timer2", 1000},
    {"CNfTcpClient::timer3", 40},
    {"CNfTcpClient::timer4", 500},
};

}  // namespace

CNfTcpClientThread::CNfTcpClientThread(CNfTcpClient& client)
    : CClientThread(client.info_.host, client.info_.port), client_(client), status_(client.status_) {
    if (client.info_.listen) SetListenMode(kEngineCalls);
    downloadRate_.SetLength(kDownloadRatesAveraged, 0);
    for (uint32_t i = 0; i < timers_.size(); ++i) {
        timers_[i].SetName(kTimers[i].name);
        timers_[i].SetUserTag(i);
    }
}

bool CNfTcpClientThread::HasHandshakeStalled() const {
    return static_cast<int32_t>(platform::TickCount() - lastHandshakeActivity_) >= kHandshakeStallMs;
}

bool CNfTcpClientThread::SendOrFail(CPackage package, const char* error) {
    return client_.SendPackage(std::move(package)) || client_.Fail(NfTcpLinkError::Protocol, error);
}

// --- Beginning and end -----------------------------------------------------------------------------------------------

bool CNfTcpClientThread::IsClientAllowed(const std::string& host, int) {
    const IpAddressAndMask allowed = ParseIpMaskText(client_.info_.host);
    // A text that is no address reads like a pattern for everybody.
    const std::string& pattern = client_.info_.host;
    const bool isPattern = allowed.mask != 0 || pattern == "*.*.*.*" || pattern.ends_with("/0.0.0.0");
    const bool isAllowed = isPattern && ((ParseIpAddressMask(host) ^ allowed.address) & allowed.mask) == 0;
    DebugPrintf("Connection from %s...%s", host.c_str(), isAllowed ? "allowed!\n" : "refused, not an allowed IP.\n");
    status_.Report(
        FormatString(isAllowed ? "Connection from %s accepted" : "Connection from %s refused", host.c_str()));
    return isAllowed;
}

bool CNfTcpClientThread::OnConnected() {
    const CNfTcpConnectInfo& info = client_.info_;
    const NfTcpLinkState waiting = info.listen ? NfTcpLinkState::Listening : NfTcpLinkState::Connecting;
    const bool isFullClient = info.mode == CNfTcpConnectInfo::kFullClient;
    GetClient()->SetNagle(false);
    lastHandshakeActivity_ = platform::TickCount();
    if (!status_.Advance(waiting, isFullClient ? NfTcpLinkState::Handshaking : NfTcpLinkState::Connected)) return false;
    if (isFullClient) {
        if (!client_.updates_.Start(info.idlePriority ? kIdlePriority : serverThreadSettings.networkPriority.load())) {
            return false;
        }
        for (CUtilityTimer& timer : timers_) timer.Start(this, kTimers[timer.GetUserTag()].intervalMs);
        const uint32_t flags = info.frontPanel ? kNfTcpFrontPanelFlag : 0;
        if (!SendOrFail(NfTcpPackage(eNfTcp_HandshakeCompressed, {kNfTcpClientVersion, flags}),
                        "Error sending handshake")) {
            return false;
        }
    }
    status_.Report("Connection Established");
    return true;
}

void CNfTcpClientThread::OnConnectFailed(const std::string& error) {
    status_.Fail(NfTcpLinkError::NoConnection, "Connection Failed\n" + error);
}

void CNfTcpClientThread::OnDisconnected() {
    RequestStop();  // so that the engine sees the end too
    const NfTcpLinkState state = status_.GetState();
    if (state == NfTcpLinkState::Connecting) status_.Fail(NfTcpLinkError::NoConnection, "No Connection");
    if (state == NfTcpLinkState::Handshaking) {
        // An engine without a free place hangs up before it says anything.
        status_.Fail(NfTcpLinkError::NoConnection,
                     hasServerInfo_ ? "Connection Lost"
                                    : "The unit has hung up. Perhaps too many others are connected\n"
                                      "(\"Remote Clients\" in its configuration), or the port is wrong.");
    }
    status_.End();
    DebugPrintf("DISCONNECTING\n");
    for (CUtilityTimer& timer : timers_) timer.Stop();
    client_.updates_.Stop();
    client_.handlers_.NotifyClosed(client_);
    // Pages that show the tree have to know, whatever ended the link.
    if (state != NfTcpLinkState::Failed || client_.IsComplete()) client_.NotifyConnectionLost();
}

// --- Receiving -------------------------------------------------------------------------------------------------------

bool CNfTcpClientThread::HandlePackage(CPackage& package) {
    client_.statistics_.CountReceived(package.GetPayloadSize());
    if (status_.GetState() == NfTcpLinkState::Handshaking) lastHandshakeActivity_ = platform::TickCount();
    if (package.type == eNfTcp_PingRequest) {
        CPackage reply(eNfTcp_PingReply);
        reply.AppendByte(CPackageReader(package).ReadByte());
        return client_.SendPackage(std::move(reply));
    }
    if (!client_.IsComplete()) return HandleLoginPackage(package);

    std::string errorText;
    switch (client_.handlers_.Offer(client_, package, errorText)) {
        case CNfTcpPackageHandlerList::Result::Consumed:
            return true;
        case CNfTcpPackageHandlerList::Result::Failed:
            return client_.Fail(NfTcpLinkError::Protocol, errorText);
        default:
            return HandleLinkPackage(package);
    }
}

bool CNfTcpClientThread::HandleLoginPackage(const CPackage& package) {
    switch (package.type) {
        case eNfTcp_AuthChallenge:
            return OnChallenge(package);
        case eNfTcp_AccessRefused:
            return OnRefusal(package);
        case eNfTcp_ServerInfo:
            return hasServerInfo_ || OnServerInfo(package);
        case eNfTcp_Handshake:
        case eNfTcp_HandshakeCompressed:
            return OnSnapshot(package);
        default:
            return client_.HandleTreePackage(package);
    }
}

bool CNfTcpClientThread::HandleLinkPackage(const CPackage& package) {
    const bool isMeasuring = status_.GetState() == NfTcpLinkState::Handshaking;
    switch (package.type) {
        case eNfTcp_BenchmarkData:
            return !isMeasuring || SendPing("Benchmark data received", package.GetPayloadSize());
        case eNfTcp_BenchmarkResult:
            return !isMeasuring || OnBenchmarkResult(package);
        case eNfTcp_ClockSync:
            return OnClockSync(package);
        case eNfTcp_FrontPanelSettingsRequest:
            return OnFrontPanelRequest(package);
        default:
            return client_.HandleTreePackage(package);
    }
}

// --- Login and handshake ---------------------------------------------------------------------------------------------

bool CNfTcpClientThread::OnChallenge(const CPackage& package) {
    CPackageReader reader(package);
    if (reader.ReadU32() < kNfTcpOldestProtocolLevel) return true;
    CNfTcpAuth auth;
    auth.ComputeDigest(client_.info_.password, reader.ReadU32());
    CPackage answer(eNfTcp_Auth);
    answer.AppendByte(kNfTcpAuthForm);
    answer.Append(auth.GetDigest());
    return SendOrFail(std::move(answer), "Error sending auth package");
}

bool CNfTcpClientThread::OnRefusal(const CPackage& package) {
    switch (static_cast<NfTcpRefusal>(CPackageReader(package).ReadU32())) {
        case NfTcpRefusal::WrongPassword:
            return client_.Fail(NfTcpLinkError::AccessDenied, "Access Denied - incorrect password");
        case NfTcpRefusal::BlankPassword:
            return client_.Fail(NfTcpLinkError::AccessDenied,
                                "Unit has no password set -- remote connection not allowed.\n"
                                "You can set a password on the front panel or through HTTP.");
        default:
            return client_.Fail(NfTcpLinkError::ClientTooOld, "Client too old - please update your client");
    }
}

bool CNfTcpClientThread::OnServerInfo(const CPackage& package) {
    hasServerInfo_ = true;
    client_.SendPackage({eNfTcp_ServerInfoAck, std::span(&kServerInfoAck, 1)});
    std::string product, version, hostName, location;
    static_cast<void>(NfForEachItem(package.GetPayload(), [&](const CSerialize& in) {
        NfTakeItem(in, NfTcpServerInfoTag::Product, product);
        NfTakeItem(in, NfTcpServerInfoTag::Version, version);
        NfTakeItem(in, NfTcpServerInfoTag::HostName, hostName);
        NfTakeItem(in, NfTcpServerInfoTag::Location, location);
        return true;
    }));
    status_.Report(FormatString("Connected to %s %s (%s)", product.c_str(), version.c_str(), hostName.c_str()));
    if (!location.empty()) status_.Report("Location: " + location);
    status_.UpdateStatusLine(Line::ReceiveRate, "Current Receive Rate:");
    return true;
}

bool CNfTcpClientThread::OnSnapshot(const CPackage& package) {
    const bool isCompressed = package.type == eNfTcp_HandshakeCompressed;
    if (isCompressed) DebugPrintf("compression active!\n");
    // The engine times the arrival, so the answer leaves before the snapshot is read.
    if (!SendPing("Handshake Received", package.GetPayloadSize())) return false;
    DebugPrintf("GOT HANDSHAKE\n");
    if (!client_.BuildTree(package.GetPayload(), isCompressed)) return false;

    const CNfProductInfo& product = client_.GetProductInfo();
    if (!hasServerInfo_) {
        status_.Report(FormatString("Connected to %s (%s)", product.productName.GetLongestText().c_str(),
                                    product.hostName.c_str()));
    }
    DebugPrintf("got all %i parameters!\n", client_.GetParameterCount());
    status_.Report(
        FormatString("%i parameters, %i audio lists", client_.GetParameterCount(), client_.GetAudioListCount()));
    return true;
}

bool CNfTcpClientThread::SendPing(const char* whatArrived, int bytes) {
    CSerialize run;
    run.AddInt32(NfTcpBenchmarkTag::ForcedRate, client_.info_.forcedBandwidth);
    while (run.GetWritten().size() < kLeastPingBytes) run.AddString(NfTcpBenchmarkTag::Padding, "PADDINGTON");
    if (!SendOrFail(NfTcpPackage(eNfTcp_Ping, {kNfTcpPingMarker}, run.GetWritten()),
                    "Error sending benchmark response")) {
        return false;
    }
    status_.UpdateStatusLine(Line::Progress, FormatString("%i KB %s", bytes / 1024, whatArrived));
    return true;
}

bool CNfTcpClientThread::OnBenchmarkResult(const CPackage& package) {
    static_cast<void>(NfForEachItem(package.GetPayload(), [this](const CSerialize& in) {
        if (IsInteger(in, NfTcpBenchmarkTag::Rate)) client_.linkRate_ = std::max(in.GetInteger(), 0);
        if (IsInteger(in, NfTcpBenchmarkTag::MeterAckThreshold)) client_.meterAckThreshold_ = in.GetInteger();
        return true;
    }));
    std::string audioFormat = "None";
    for (const auto& service : client_.services_) {
        service->OnLinkMeasured();
        if (const std::string format = service->GetAudioFormat(); !format.empty()) audioFormat = format;
    }
    const std::string bandwidth = CNfTcpLinkStatistics::GetBandwidthText(client_.linkRate_);
    client_.statistics_.ShowBenchmark(bandwidth, audioFormat);
    status_.Report(FormatString("Connection BW: %s. Audio: %s", bandwidth.c_str(), audioFormat.c_str()));
    timers_[DownloadTimer].Stop();
    status_.UpdateStatusLine(Line::ReceiveRate, "Current Receive Rate: Done");

    if (!status_.Advance(NfTcpLinkState::Handshaking, NfTcpLinkState::Connected)) return false;
    sessionStartUs_ = platform::MonotonicUs();
    timers_[ClockTimer].Trigger();
    status_.GetCallback().OnConnected(client_);
    return true;
}

// --- While the link is up --------------------------------------------------------------------------------------------

bool CNfTcpClientThread::OnClockSync(const CPackage& package) {
    CPackageReader reader(package);
    const uint32_t engineTime = reader.ReadU32(), origin = reader.ReadU32();
    CNfTcpClockSync& clock = client_.clock_;
    if (!client_.info_.roundTripClock && client_.info_.host == kNfTcpLocalHost) {
        clock.OnOrigin(origin);
    } else if (clock.OnAnswer(platform::TickCount(), engineTime)) {
        client_.statistics_.ShowPing(clock.GetRoundTripMs());
    }
    if (const auto offset = clock.GetOffset()) client_.SetTimeOffset(*offset);
    return true;
}

bool CNfTcpClientThread::OnFrontPanelRequest(const CPackage& package) {
    const uint32_t code = CPackageReader(package).ReadU32();
    std::vector<std::string> settings;
    if (code == kNfTcpSendSettings) {
        status_.GetCallback().OnCollectSettings(settings);
    } else if (code == kNfTcpReloadSettings) {
        status_.GetCallback().OnSettingsRequest();
    } else {
        return true;
    }
    CSerialize run;
    for (const std::string& text : settings) run.AddString(NfTcpFrontPanelTag::Setting, text);
    return client_.SendPackage(NfTcpPackage(eNfTcp_FrontPanelSettings, {code}, run.GetWritten()));
}

void CNfTcpClientThread::OnTimer(CUtilityTimer* timer) {
    switch (timer->GetUserTag()) {
        case ClockTimer:
            return KeepClock();
        case RateTimer:
            return client_.statistics_.ShowRates();
        case TotalsTimer: {
            const int64_t startUs = sessionStartUs_;
            return client_.statistics_.ShowTotals(startUs != 0 ? (platform::MonotonicUs() - startUs) / 1000 : 0);
        }
        default:
            return ShowDownloadRate();
    }
}

void CNfTcpClientThread::KeepClock() {
    if (status_.GetState() != NfTcpLinkState::Connected) return;
    CNfTcpClockSync& clock = client_.clock_;
    if (clock.BeginRequest(platform::TickCount(), ListenForEngine())) {
        SendOrFail(NfTcpPackage(eNfTcp_ClockSync, {0}), "Error sending clocksync package");
    }
    clock.Step();
    if (const auto offset = clock.GetOffset()) client_.SetTimeOffset(*offset);
}

// Any byte is a sign of life, since a large package takes long on a slow link. Every engine answers the clock's
// request. Ticks are counted instead of time, or a computer that wakes up would take its sleep for the engine's.
bool CNfTcpClientThread::ListenForEngine() {
    constexpr int kTicksPerSecond = 1000 / kTimers[ClockTimer].intervalMs;
    constexpr int kAskedAfter = 5 * kTicksPerSecond, kSilentAfter = kAskedAfter + 2 * kTicksPerSecond;
    quietTicks_ = GetClient()->TakeReceivedBytes() > 0 ? 0 : std::min(quietTicks_ + 1, kSilentAfter);
    client_.SetSilent(quietTicks_ == kSilentAfter);
    return quietTicks_ >= kAskedAfter;
}

// A snapshot that takes minutes to arrive is a sign of life as long as bytes of it come.
void CNfTcpClientThread::ShowDownloadRate() {
    constexpr int kTicksPerSecond = 1000 / kTimers[DownloadTimer].intervalMs, kBytesPerKilobit = 128;
    const uint32_t bytes = GetClient()->TakeReceivedBytes();
    if (bytes > 0 && status_.GetState() == NfTcpLinkState::Handshaking) lastHandshakeActivity_ = platform::TickCount();
    const int kbps = downloadRate_.Add(static_cast<int>(bytes / kBytesPerKilobit) * kTicksPerSecond);
    if (status_.HasLine(Line::ReceiveRate)) {
        status_.UpdateStatusLine(Line::ReceiveRate, FormatString("Current Receive Rate: %i kbps", kbps));
    }
}
