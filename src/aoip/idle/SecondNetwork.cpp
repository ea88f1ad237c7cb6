#include "aoip/idle/SecondNetwork.h"

#include <utility>

namespace aoip {

// --- Receiving ---

void CSxRecvPair::Configure(const Setup& setup) {
    CSxRecvSocket::Configure(setup);
    Setup ofTwin = setup;
    ofTwin.name += "2";
    twin_.Configure(ofTwin);
    unlikeRate_.Start(250, 10, 1);
}

void CSxRecvPair::SetPacketBuffers(int packets) {
    CSxRecvSocket::SetPacketBuffers(packets);
    twin_.SetPacketBuffers(packets);
}

void CSxRecvPair::SetIgnoreRtpTimestamps(bool on) {
    CSxRecvSocket::SetIgnoreRtpTimestamps(on);
    twin_.SetIgnoreRtpTimestamps(on);
}

bool CSxRecvPair::OpenRecv(const SxStreamPair& address, std::string& errorText) {
    samples_ = sampleRate_ = 0;
    twinEndpoint_ = address.twin.GetEndpoint();
    twin_.SetInterface(twinInterface_);
    std::string twinError;
    twin_.OpenRecv({address.twin, {}}, twinError);
    return CSxRecvSocket::OpenRecv(address, errorText);
}

void CSxRecvPair::CloseRecv() {
    CSxRecvSocket::CloseRecv();
    twin_.CloseRecv();
    twinEndpoint_ = {};
    nextOfMain_.reset();
    nextOfTwin_.reset();
}

void CSxRecvPair::Maintain(bool force) {
    CSxRecvSocket::Maintain(force);
    const CSxRecvRetake::Observation observation{.isAnySubscribed = twinEndpoint_.ip != 0,
                                                 .isAnyReceiving = twin_.IsReceiving(kStreamTimeoutMs)};
    const bool isDue = supervisor_.Tick(observation, platform::TickCount()) != CSxRecvRetake::Action::None;
    const bool hasMoved = twin_.GetInterface() != twinInterface_;
    twin_.SetInterface(twinInterface_);
    twin_.Maintain(hasMoved || (isDue && !twin_.IsReceiving(CSxRecvRetake::kFirstIntervalMs)));
}

void CSxRecvPair::RestartMeter() {
    CSxRecvSocket::RestartMeter();
    twin_.RestartMeter();
    unlikeRate_.ResetTimer();
}

// Merged by sequence number. Taken in turns, the one that has lost packets would run away from the other whenever the
// receive thread is late, and the packets that could fill its gaps would come too late.
std::optional<SxPacketInfo> CSxRecvPair::DoRecv(TickMs now) {
    constexpr int kMostUnlike = 64;
    for (int i = 0; i < kMostUnlike; ++i) {
        if (!nextOfMain_) nextOfMain_ = CSxRecvSocket::DoRecv(now);
        if (!nextOfTwin_) nextOfTwin_ = twin_.DoRecv(now);
        if (!nextOfMain_ && !nextOfTwin_) break;
        const auto isTwinFirst = [this] {
            const int lead = nextOfTwin_->rtp.header.sequence - nextOfMain_->rtp.header.sequence;
            return static_cast<int16_t>(lead) < 0;
        };
        const bool isTwins = !nextOfMain_ || (nextOfTwin_ && isTwinFirst());
        const SxPacketInfo packet = *std::exchange(isTwins ? nextOfTwin_ : nextOfMain_, std::nullopt);
        if (isTwins && IsUnlike(packet)) {
            unlikeRate_.AddSamples(1);
            continue;
        }
        samples_ = packet.samples;
        sampleRate_ = packet.sampleRate;
        return packet;
    }
    return std::nullopt;
}

// A twin that disagrees with the running stream.
bool CSxRecvPair::IsUnlike(const SxPacketInfo& packet) const {
    return (packet.samples != samples_ || packet.sampleRate != sampleRate_) &&
           CSxRecvSocket::IsReceiving(kStreamTimeoutMs);
}

bool CSxRecvPair::IsReceiving(int withinMs) const {
    return CSxRecvSocket::IsReceiving(withinMs) || twin_.IsReceiving(withinMs);
}

bool CSxRecvPair::HasMalformedPackets() const {
    return CSxRecvSocket::HasMalformedPackets() || twin_.HasMalformedPackets();
}

void CSxRecvPair::ClearWarnings() {
    CSxRecvSocket::ClearWarnings();
    twin_.ClearWarnings();
    unlikeRate_.Reset();
}

std::optional<SxTwinStatus> CSxRecvPair::GetTwinStatus() {
    constexpr int kShownMs = 2000, kUnlikePerSecond = 50;
    const TickMs now = platform::TickCount();
    const auto describe = [&](const CSxRecvSocket& socket, bool isReceiving, CEventStamp& silence) {
        if (!isReceiving) silence.Set(now);
        const bool isPoor = silence.IsYoungerThan(now, kShownMs) || socket.HasGap(kShownMs);
        const Status status = socket.GetStatus();
        return SxTwinStatus::Single{status.packetRate, status.warnings, twinEndpoint_.ip != 0 && isPoor};
    };
    return SxTwinStatus{.main = describe(*this, CSxRecvSocket::IsReceiving(kStreamTimeoutMs), mainSilence_),
                        .twin = describe(twin_, twin_.IsReceiving(kStreamTimeoutMs), twinSilence_),
                        .endpoint = twinEndpoint_,
                        .isUnlike = unlikeRate_.GetRate() >= kUnlikePerSecond};
}

// --- Sending ---

void CSxSendPair::Configure(const SxSendSocketSetup& setup) {
    CSxSendSocket::Configure(setup);
    SxSendSocketSetup ofTwin = setup;
    ofTwin.name += "2";
    twin_.Configure(ofTwin);
}

bool CSxSendPair::OpenSocket(uint32_t interfaceIp, std::string& errorText, int bufferBytes) {
    bufferBytes_ = bufferBytes;
    const bool isOpen = CSxSendSocket::OpenSocket(interfaceIp, errorText, bufferBytes);
    openInterface_ = isOpen ? twinInterface_.load() : 0;
    OpenTwin();
    return isOpen;
}

void CSxSendPair::OpenTwin() {
    std::string errorText;
    twin_.OpenSocket(openInterface_, errorText, bufferBytes_);
}

void CSxSendPair::Reopen(bool force) {
    CSxSendSocket::Reopen(force);
    if (std::exchange(openInterface_, twinInterface_) != openInterface_) return OpenTwin();
    twin_.Reopen(force && twinDestination_.ip != 0);
}

void CSxSendPair::Close() {
    CSxSendSocket::Close();
    twin_.Close();
    openInterface_ = 0;
}

void CSxSendPair::SetDestination(const EndpointPair& destination) {
    CSxSendSocket::SetDestination(destination);
    twinDestination_ = {destination.twin.ip, destination.twin.port == 0 ? kDefaultRtpPort : destination.twin.port};
    twin_.SetDestination({twinDestination_, {}});
}

bool CSxSendPair::Send(std::span<uint8_t> datagram, uint16_t sequence) {
    const bool isSent = CSxSendSocket::Send(datagram, sequence);
    if (const int type = twinPayloadType_) datagram[kRawHeaderBytes + kRtpPayloadTypeAt] = static_cast<uint8_t>(type);
    return twin_.Send(datagram, sequence) || isSent;
}

CSxSendSocket::Status CSxSendPair::GetStatus() const {
    const Status ofTwin = twin_.GetStatus();
    Status status = CSxSendSocket::GetStatus();
    status.errors += ofTwin.errors;
    status.hasRecentError |= ofTwin.hasRecentError;
    return status;
}

void CSxSendPair::ResetCounters() {
    CSxSendSocket::ResetCounters();
    twin_.ResetCounters();
}

void CSxSendPair::RestartMeter() {
    CSxSendSocket::RestartMeter();
    twin_.RestartMeter();
}

std::optional<SxSdpOffer::Media> CSxSendPair::GetTwinMedia(int payloadType) const {
    if (openInterface_ == 0 || twinDestination_.ip == 0) return std::nullopt;
    return SxSdpOffer::Media{twinDestination_, openInterface_, twinPayloadType_ != 0 ? +twinPayloadType_ : payloadType};
}

// --- The network ---

void CSxSecondNetwork::Equip(CSxRecvNfSettings& inputs, CSxSendNfSettings& outputs) {
    inputs.makeSocket = [this] { return std::make_unique<CSxRecvPair>(address_); };
    inputs.showsPacketBuffers = true;
    inputs.fewestPacketBuffers = 2;  // the twin of a lost packet needs time to come
    outputs.makeSocket = [this] { return std::make_unique<CSxSendPair>(address_); };
}

void CSxSecondNetwork::OnNewIp(uint32_t address, CSxSendNf& senders) {
    address_ = address;
    senders.GetClock().SetRecvAddress(address, 1);
}

}  // namespace aoip
