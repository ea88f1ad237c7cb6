#include "nftcp/server/NfTcpSrvConn.h"

#include <array>
#include <bit>
#include <cstdarg>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/wire/NfItems.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/protocol/NfTcpBackupRequest.h"
#include "nftcp/server/NfTcpServer.h"
#include "nftcp/server/NfTcpSnapshot.h"
#include "nftcp/server/NfTcpSrvRequests.h"
#include "nftcp/server/NfTcpSrvUpdates.h"
#include "platform/system/Secrets.h"
#include "platform/text/Format.h"

using SimpleComm::CPackage;
using SimpleComm::CPackageReader;

namespace {

constexpr int kMaxPayloadBeforeLogin = 1024;
constexpr int kMaxUnpackedBytes = 16 << 20;
constexpr uint32_t kGuessDelayMs = 1000;
constexpr uint32_t kTurnPollMs = 50;
constexpr uint32_t kRefusalLingerMs = 500;  // for the refusal to leave before the socket is shut
constexpr uint32_t kSnapshotPauseMs = 10;

uint32_t DrawChallenge() {
    std::array<uint8_t, sizeof(uint32_t)> bytes;
    platform::RandomBytes(bytes);
    return std::bit_cast<uint32_t>(bytes);
}

// Random, so that a link that compresses is not taken for a fast one.
CPackage MakeFiller(int bytes) {
    std::vector<uint8_t> filler(static_cast<size_t>(bytes));
    platform::RandomBytes(filler);
    return {eNfTcp_BenchmarkData, filler};
}

// What the client says its link carries: 0 for nothing, none for a package that cannot be read.
std::optional<int> ReadForcedRate(const CPackage& ping) {
    CPackageReader reader(ping);
    int rate = 0;
    const auto readItem = [&rate](const CSerialize& in) {
        NfTakeItem(in, NfTcpBenchmarkTag::ForcedRate, rate);
        return true;
    };
    if (reader.ReadU32() == kNfTcpPingMarker && !NfForEachItem(reader.GetCurrent(), readItem)) return std::nullopt;
    return rate;
}

}  // namespace

bool CNfTcpSrvConn::IsLocalCaller(const SimpleComm::CClient& client) {
    return client.WasAccepted() && client.GetHost() == kNfTcpLocalHost;
}

CNfTcpSrvConn::CNfTcpSrvConn(std::unique_ptr<SimpleComm::CClient> client, CNfTcpServer& server)
    : CClientThread(std::move(client)),
      server_(server),
      isLocal_(IsLocalCaller(*GetClient())),
      compression_(kMaxUnpackedBytes),
      fileTransfer_(*this, server.GetTree()),
      fileRecv_(server) {
    log_.SetLogMgr(GetLogMgr(), "Remote Conn");
    eventLog_.SetLogMgr(GetLogMgr(), "Event");
    log_.Log(kLogInfo, "NfTcp New Connection from %s ***", GetHost().c_str());

    const CNfTcpServerInitStruct& settings = server_.GetSettings();
    if (settings.hasOwnTimeout) GetClient()->SetTimeout(static_cast<uint32_t>(settings.timeoutMs));
    GetClient()->SetNagle(false);
    GetClient()->SetMaxPayload(kMaxPayloadBeforeLogin);

    fileTransfer_.Init();
    handlers_.Add(&fileSend_);
    handlers_.Add(&fileRecv_);
    for (const auto& service : server_.GetStreamServices()) {
        handlers_.Add(streams_.emplace_back(service->OpenSession(*this)).get());
    }
    server_.AddConnection(*this);
}

CNfTcpSrvConn::~CNfTcpSrvConn() {
    Stop();
    log_.Log(kLogInfo, "NfTcp disconnecting %s ***", GetHost().c_str());
    server_.RemoveConnection(*this);
    OnSendError();
    handlers_.NotifyClosed(*this);
    fileTransfer_.Shutdown();
    streams_.clear();
}

void CNfTcpSrvConn::Log(LogLevel level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    log_.Log(level, "NfTcp %s %s", GetHost().c_str(), platform::FormatTextV(format, arguments).c_str());
    va_end(arguments);
}

// --- Sending and ending ----------------------------------------------------------------------------------------------

bool CNfTcpSrvConn::SendPackage(CPackage package) {
    if (isFlooded_) return false;
    if (!NfTcpIsFlooded(*this)) return sendPackage(std::move(package));
    if (!isFlooded_.exchange(true)) {
        Log(kLogWarning, "Buffer flooded, client connection not keeping up! Disconnecting.");
        Drop();
    }
    return false;
}

bool CNfTcpSrvConn::SendFile(CNfTcpOutgoingFile file, std::string& error) {
    return fileSend_.SendFile(std::move(file), error);
}

void CNfTcpSrvConn::AddFileCallback(CNfTcpFile_Callback* callback) {
    server_.AddCallback(callback);
}
void CNfTcpSrvConn::RemoveFileCallback(CNfTcpFile_Callback* callback) {
    server_.RemoveCallback(callback);
}

std::optional<CNfTcpCompression::Bytes> CNfTcpSrvConn::PackPayload(std::span<const uint8_t> data) {
    auto packed = compression_.Pack(data);
    if (!packed) Drop();
    return packed;
}

std::optional<CNfTcpCompression::Bytes> CNfTcpSrvConn::UnpackPayload(std::span<const uint8_t> data) {
    auto unpacked = compression_.Unpack(data);
    if (!unpacked) Drop();
    return unpacked;
}

void CNfTcpSrvConn::Drop() {
    RequestStop();
    OnSendError();
}

void CNfTcpSrvConn::OnSendError() {
    if (areStreamsAborted_.exchange(true)) return;
    for (const auto& stream : streams_) stream->Abort();
}

void CNfTcpSrvConn::OnDisconnected() {
    updates_.reset();
}

// --- Receiving -------------------------------------------------------------------------------------------------------

bool CNfTcpSrvConn::HandlePackage(CPackage& package) {
    if (state_ == State::Connected) {
        const bool isRequest = package.type == eNfTcp_Handshake || package.type == eNfTcp_HandshakeCompressed;
        return isRequest && OnHandshakeRequest(package);
    }
    if (state_ == State::Challenged) return package.type == eNfTcp_Auth && OnLogin(package);

    // Backups hold every setting, and restoring one replaces them.
    if (package.type == eNfTcp_Backup && accessLevel_ != 0) {
        return SendPackage(EncodeBackupRequest({NfTcpBackup::kBackupFailed}));
    }
    std::string errorText;
    const auto result = handlers_.Offer(*this, package, errorText);
    if (result != CNfTcpPackageHandlerList::Result::Passed) return result == CNfTcpPackageHandlerList::Result::Consumed;

    CNfObjectServer& tree = server_.GetTree();
    switch (package.type) {
        case eNfTcp_Ping:
            return state_ == State::Ready || OnPing(package);
        case eNfTcp_FrontPanelSettings:
            return !isFrontPanel_ || OnFrontPanelAnswer(package);
        case eNfTcp_ClockSync:
            return SendPackage(NfTcpPackage(eNfTcp_ClockSync, {tree.GetSyncedTickCount(), tree.GetTimeOrigin()}));
        default:
            return CNfTcpSrvRequests(*this, tree, *updates_).Handle(package);
    }
}

bool CNfTcpSrvConn::OnFrontPanelAnswer(const CPackage& package) {
    CPackageReader reader(package);
    const uint32_t code = reader.ReadU32();
    if (code == kNfTcpReloadSettings) server_.GetFrontPanel().OnFrontPanelReloaded();
    if (code != kNfTcpSendSettings) return true;
    std::vector<std::string> settings;
    const bool isSound = NfForEachItem(reader.GetCurrent(), [&settings](const CSerialize& in) {
        if (IsString(in, NfTcpFrontPanelTag::Setting)) settings.push_back(in.GetString());
        return true;
    });
    if (isSound) server_.GetFrontPanel().OnFrontPanelSettings(std::move(settings));
    return isSound;
}

// --- Login -----------------------------------------------------------------------------------------------------------

bool CNfTcpSrvConn::OnHandshakeRequest(const CPackage& package) {
    compression_.SetOn(package.type == eNfTcp_HandshakeCompressed && serverThreadSettings.compression);
    CPackageReader reader(package);
    const uint32_t version = reader.ReadU32();
    if (version < kNfTcpOldestClientVersion || version < server_.GetSettings().minClientVersion) {
        return Refuse(NfTcpRefusal::ClientTooOld);
    }
    isFrontPanel_ = (reader.ReadU32() & kNfTcpFrontPanelFlag) != 0 && IsLocal();
    if (isFrontPanel_) Log(kLogDebug, "connection is Front Panel");
    Log(kLogDebug, "Handshake Request: Client Version %08x", version);

    challenge_ = DrawChallenge();
    state_ = State::Challenged;
    return SendMeasured(NfTcpPackage(eNfTcp_AuthChallenge, {kNfTcpProtocolLevel, challenge_}));
}

bool CNfTcpSrvConn::OnLogin(const CPackage& package) {
    pingMs_ = static_cast<int>(platform::TickCount() - sentAt_);
    std::optional<CNfTcpLogin::Verdict> verdict;
    {
        CNfTcpLogin::CTurn turn(server_.GetLogin(), GetHost());
        while (!(verdict = turn.Check(IsLocal(), challenge_, package.GetPayload()))) {
            if (!Pause(kTurnPollMs)) return false;
        }
    }
    if (const auto* const refusal = std::get_if<NfTcpRefusal>(&*verdict)) return Refuse(*refusal);
    if (!server_.TakePlace(*this, std::get<int>(*verdict))) {
        Log(kLogWarning, "has the password, but too many others are connected.");
        return false;
    }
    GetClient()->SetMaxPayload(SimpleComm::kMaxCompactValue);
    return SendServerInfo() && SendHandshake();
}

bool CNfTcpSrvConn::Refuse(NfTcpRefusal refusal) {
    if (refusal == NfTcpRefusal::ClientTooOld) Log(kLogDebug, "Rejecting Old Client.");
    if (refusal == NfTcpRefusal::BlankPassword) Log(kLogDebug, "Auth Denied: Blank password not allowed");
    if (refusal == NfTcpRefusal::WrongPassword) Log(kLogAlert, "Auth Denied: Wrong password");
    const bool isLogin = refusal != NfTcpRefusal::ClientTooOld;
    if (isLogin) Pause(kGuessDelayMs);
    if (SendPackage(NfTcpPackage(eNfTcp_AccessRefused, {static_cast<uint32_t>(refusal)}))) {
        Pause(isLogin ? kGuessDelayMs : kRefusalLingerMs);
    }
    return false;
}

bool CNfTcpSrvConn::SendServerInfo() {
    CNfObjectServer& tree = server_.GetTree();
    const CNfProductInfo& product = tree.GetProductInfo();
    CSerialize info;
    info.AddString(NfTcpServerInfoTag::Product, product.productName.GetLongestText());
    info.AddString(NfTcpServerInfoTag::HostName, product.hostName);
    info.AddString(NfTcpServerInfoTag::Version, product.version);
    if (const CNfParameter* const location = tree.FindParameterByName("placeholder_system_location_string")) {
        info.AddString(NfTcpServerInfoTag::Location, location->GetValueText());
    }
    return SendPackage(NfTcpPackage(eNfTcp_ServerInfo, info));
}

bool CNfTcpSrvConn::SendHandshake() {
    eventLog_.Log(kLogInfo, "NfTcp New Connection from %s", GetHost().c_str());
    Log(kLogInfo, "Authenticated. Building Handshake package. ***");
    const uint32_t settleMs = server_.GetSettings().handshakeSettleMs;
    updates_ = std::make_unique<CNfTcpSrvUpdates>(*this, server_.GetTree());
    CSerialize snapshot;
    NfTcpWriteSnapshot(snapshot, server_.GetTree(), accessLevel_, server_.GetStreamServices(),
                       settleMs > 0 ? kSnapshotPauseMs : 0);

    const bool isCompressed = compression_.IsOn();
    if (isCompressed) Log(kLogDebug, "Compressing Handshake (%zu KB).", snapshot.GetWritten().size() / 1024);
    const auto payload = PackPayload(snapshot.GetWritten());
    if (!payload || !Pause(isCompressed ? settleMs : settleMs / 2)) return false;
    GetReceiveThread().SetPriority(serverThreadSettings.networkPriority);
    if (isCompressed) {
        Log(kLogDebug, "Sending Handshake (%zu KB).", payload->size() / 1024);
    } else {
        Log(kLogDebug, "Sending Uncompressed Handshake.");
    }
    return SendMeasured({isCompressed ? eNfTcp_HandshakeCompressed : eNfTcp_Handshake, *payload}) && updates_->Start();
}

// --- Benchmark -------------------------------------------------------------------------------------------------------

bool CNfTcpSrvConn::SendMeasured(CPackage package) {
    sentAt_ = platform::TickCount();
    sentBytes_ = package.GetPayloadSize();
    return SendPackage(std::move(package));
}

bool CNfTcpSrvConn::OnPing(const CPackage& package) {
    const int elapsedMs = static_cast<int>(platform::TickCount() - sentAt_) - pingMs_;
    const std::optional<int> forcedRate = ReadForcedRate(package);
    if (!forcedRate) return false;
    DebugPrintf("iHandshakePingTime=%i\n", pingMs_);
    DebugPrintf("iInitialPingTime=%i\n", pingMs_);
    Log(kLogDebug, "Handshake Ping Time: %i", pingMs_);
    if (*forcedRate > 0) return FinishBenchmark(*forcedRate);

    const CNfTcpBenchmark::Step step = benchmark_.Measure(sentBytes_, elapsedMs);
    Log(kLogDebug, "Benchmark result: %ims for %i KB = %i KB/sec", elapsedMs, sentBytes_ / 1024, step.rate / 1024);
    if (step.nextBytes == 0) return FinishBenchmark(step.rate);
    Log(kLogDebug, "Benchmark %s", step.reason.c_str());
    Log(kLogDebug, "Do a more accurate benchmark! size: %i kb", step.nextBytes / 1024);
    // The client is still busy with the package before.
    return Pause(server_.GetSettings().handshakeSettleMs / 2) && SendMeasured(MakeFiller(step.nextBytes));
}

bool CNfTcpSrvConn::FinishBenchmark(int rate) {
    linkRate_ = rate;
    state_ = State::Ready;
    CSerialize result;
    result.AddInt32(NfTcpBenchmarkTag::Rate, rate);
    result.AddInt32(NfTcpBenchmarkTag::MeterAckThreshold, kNfTcpMeterAckThreshold);
    if (!SendPackage(NfTcpPackage(eNfTcp_BenchmarkResult, result))) return false;
    for (const auto& stream : streams_) stream->OnClientReady();
    Log(kLogInfo, "Connection completed, client ready! ***");
    return true;
}
