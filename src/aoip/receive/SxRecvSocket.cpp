#include "aoip/receive/SxRecvSocket.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace aoip {

namespace {

std::string Describe(const CSxMulticastSocket::Failure& failure, const std::string& name) {
    using Step = CSxMulticastSocket::Step;
    if (failure.step == Step::Create) return FormatString("Could not create socket : %d", failure.code);
    if (failure.step == Step::Join) return FormatString("IP_ADD_MEMBERSHIP failed: %d", failure.code);
    return FormatString("%s SxRecv Bind failed, error %d", name.c_str(), failure.code);
}

}  // namespace

void CSxRecvSocket::Configure(const Setup& setup) {
    setup_ = setup;
    logic_.callback = this;
    packetRate_.Start(250, 10, 1);
}

bool CSxRecvSocket::OpenRecv(const SxStreamPair& address, std::string& errorText) {
    address_ = address;
    format_.reset();
    recent_ = {};
    packetRate_.Reset();
    logic_.Reset();
    if (address.group == 0 || interfaceIp_ == 0) return false;
    const Endpoint group = address.GetEndpoint();
    const auto failure = socket_.Open({group, interfaceIp_, setup_.readEvent});
    if (!failure) {
        loggedError_.clear();
        return true;
    }
    errorText =
        "CSxRecvSocket::OpenRecv " + FormatAddressText(group, interfaceIp_) + " " + Describe(*failure, setup_.name);
    DebugPrintf("%s ERROR: %s\n", setup_.name.c_str(), errorText.c_str());
    if (std::exchange(loggedError_, errorText) != errorText) {  // it is tried every few seconds
        log_.Log(kLogError, "%s %s OpenSocket: %s", setup_.name.c_str(), FormatChannelText(group, setup_.kind).c_str(),
                 errorText.c_str());
    }
    return false;
}

void CSxRecvSocket::CloseRecv() {
    socket_.Close();
    address_ = {};
    lastDatagram_.Clear();
    malformed_.Clear();
}

void CSxRecvSocket::Maintain(bool force) {
    std::string errorText;
    if (force || !socket_.IsOpen()) CSxRecvSocket::OpenRecv({address_, {}}, errorText);
}

std::optional<SxPacketInfo> CSxRecvSocket::DoRecv(TickMs now) {
    constexpr int kMostRefusals = 64;  // a flood on one channel must not starve the others
    for (int i = 0; i < kMostRefusals; ++i) {
        const std::optional<Bytes> datagram = socket_.Receive();
        if (!datagram) break;
        if (const auto packet = HandleDatagram(*datagram, socket_.GetSender().ip, now)) return packet;
    }
    return std::nullopt;
}

bool CSxRecvSocket::Accepts(int payloadType) const {
    if (address_.payloadType != 0) return payloadType == address_.payloadType;
    if (setup_.kind == kStreamStandard) return payloadType == 96 || payloadType == 97;
    if (setup_.kind == kStreamSurround) return payloadType == 99;
    return setup_.kind == kStreamMpx && IsMpxPayloadType(payloadType);
}

// An address without SDP tells no format, and 16 bits taken for 24 are loud noise. But the timestamp of the next packet
// tells how many samples one had. None until then, and for more than two channels.
std::optional<PcmFormat> CSxRecvSocket::FindFormat(const RtpPacket& packet) {
    constexpr PcmFormat kFormats[] = {{2, 24}, {2, 16}, {1, 24}, {1, 16}};
    if (address_.payloadType != 0 || setup_.kind != kStreamStandard || !logic_.checkTimestamps)
        return PcmFormat{address_.channels, address_.bits};
    std::optional<PcmFormat> found;
    for (const RecentPacket& last : recent_) {
        if (packet.header.sequence != static_cast<uint16_t>(last.header.sequence + 1)) continue;
        const uint64_t samples = packet.header.timestamp - last.header.timestamp;
        for (const PcmFormat& format : kFormats) {
            if (samples * format.GetFrameBytes() == last.payloadBytes) found = format;
        }
    }
    // Where nothing is told, as after a loss, a packet of the same length goes on as before. Another length may be that
    // of a sender that has started anew.
    if (found || packet.payload.size() != recent_[0].payloadBytes) format_ = found;
    recent_ = {RecentPacket{packet.header, packet.payload.size()}, recent_[0]};
    return format_;
}

std::optional<SxPacketInfo> CSxRecvSocket::HandleDatagram(Bytes datagram, uint32_t senderIp, TickMs now) {
    const std::vector<uint32_t>& sources = address_.sources;
    if (!sources.empty() && std::ranges::find(sources, senderIp) == sources.end()) return std::nullopt;
    const std::optional<RtpPacket> rtp = ReadRtpPacket(datagram);
    if (!rtp || address_.group == 0) return std::nullopt;
    const std::optional<PcmFormat> format = Accepts(rtp->header.payloadType) ? FindFormat(*rtp) : std::nullopt;
    const bool isReceiving = lastDatagram_.IsYoungerThan(now, kStreamTimeoutMs);
    if (!format) {
        if (!isReceiving) malformed_.Set(now);  // beside a stream that plays, it is somebody else's
        return std::nullopt;
    }

    SxPacketInfo packet{*rtp, *format, 0, address_.sampleRate};
    if (address_.payloadType == 0 && setup_.kind == kStreamMpx) {
        const MpxPayload payload = DescribeMpxPayload(rtp->header.payloadType);
        packet.sampleRate = payload.sampleRate;
        packet.format.isLittleEndian = payload.isLittleEndian;
    }
    packet.samples = static_cast<int>(rtp->payload.size()) / packet.format.GetFrameBytes();
    if (packet.samples == 0 || packet.samples > setup_.maxPacketSamples ||
        !IsValidPacketShape(packet.samples, format->channels, format->bits / 8)) {
        malformed_.Set(now);  // not lastDatagram_: a channel that cannot be heard must not be shown as received
        return std::nullopt;
    }
    if (!isReceiving) malformed_.Clear();  // nor is it a fault that the first packet tells no format
    lastDatagram_.Set(now);
    packetRate_.AddSamples(1);
    logic_.samplesPerPacket = packet.samples;
    logic_.CheckPacket(rtp->header.sequence, rtp->header.timestamp, nullptr);
    return packet;
}

void CSxRecvSocket::OnPacketEvent(const RtpPacketEvent& event) {
    if (!event.accepted || !event.ahead) return;
    ++warnings_;
    gap_.Set(platform::TickCount());
}

void CSxRecvSocket::ClearWarnings() {
    warnings_ = 0;
    gap_.Clear();
}

}  // namespace aoip
