#include "aoip/sxrp/StreamCommands.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "aoip/channels/base/SxChBase.h"
#include "aoip/receive/SxRecv.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

Endpoint DestinationOf(const CSxChBase& channel) {
    return {channel.GetDestAddress(), static_cast<uint16_t>(channel.GetDestPort())};
}

std::string EndpointText(Endpoint endpoint) {
    return FormatIpAddress(endpoint.ip) + (HasDefaultPort(endpoint) ? "" : FormatString(":%i", endpoint.port));
}

// Controllers write a remark behind the address, as in "239.192.0.21 <Studio A>".
Endpoint ReadEndpoint(const std::string& text) {
    int port = 0;
    const uint32_t address = ParseIpAddressPort(CutAtChar(TrimmedCopy(text), ' '), port);
    return {address, port == 0 ? kDefaultRtpPort : static_cast<uint16_t>(port)};
}

std::string GainField(const char* key, const CSxChBase& channel) {
    return channel.HasGain() ? FormatString(" %s:%i", key, static_cast<int>(channel.GetGainDb() * 10)) : "";
}

bool SetGain(CSxChBase& channel, const std::string& tenths) {
    return channel.HasGain() && channel.SetGainDb(static_cast<float>(ReadInteger(tenths)) / 10);
}

}  // namespace

std::string CSxRP_CmdSRC::Describe() const {
    std::string name = Quotable(channel_.GetName());
    std::ranges::replace(name, '\'', kAcuteAccent);
    return FormatString("SRC %i PSNM:\"%s\" LABL:\"%s\" RTPE:%i RTPA:\"%s\" NCHN:%i RTPP:%i%s\n", number_, name.c_str(),
                        Quotable(channel_.GetLabel()).c_str(), channel_.IsRtpEnabled(),
                        EndpointText(DestinationOf(channel_)).c_str(), channel_.GetChannelCount(),
                        channel_.GetPacketSize(), GainField("INGN", channel_).c_str());
}

bool CSxRP_CmdSRC::SetValue(const Attribute& attribute) {
    const auto& [key, value] = attribute;
    if (key == "PSNM") {
        channel_.SetName(value);
    } else if (key == "LABL") {
        channel_.SetLabel(value);
    } else if (key == "RTPE") {
        channel_.SetRtpEnabled(ReadInteger(value) != 0);
    } else if (key == "RTPA") {
        channel_.SetDestination({ReadEndpoint(value), {}});
    } else if (key == "RTPP") {
        return channel_.SetPacketSize(ReadInteger(value));
    } else {
        return key == "INGN" && SetGain(channel_, value);
    }
    return true;
}

std::string CSxRP_CmdDST::Describe() const {
    const Endpoint stream = channel_.GetStreamAddress().GetEndpoint();
    return FormatString("DST %i NAME:\"%s\" ADDR:\"%s\"%s NCHN:%i BUFF:%li\n", number_,
                        Quotable(channel_.GetName()).c_str(), stream.ip == 0 ? "" : EndpointText(stream).c_str(),
                        GainField("OUGN", channel_).c_str(), channel_.GetChannelCount(),
                        std::lround(channel_.GetFifoBufferMs()));
}

bool CSxRP_CmdDST::SetValue(const Attribute& attribute) {
    const auto& [key, value] = attribute;
    if (key == "NAME") {
        channel_.SetName(value);
    } else if (key == "ADDR") {
        const Endpoint stream = ReadEndpoint(value);
        channel_.TakeStreamAddress({.group = stream.ip, .port = stream.port});
    } else if (key == "OUGN") {
        return SetGain(channel_, value);
    } else {
        return key == "BUFF" && channel_.SetFifoBufferMs(static_cast<float>(ReadInteger(value)));
    }
    return true;
}

std::string CSxRP_CmdSTATSRC::Describe() const {
    const Endpoint stream = DestinationOf(channel_);
    const bool isSent = channel_.IsRtpEnabled() && stream.ip != 0;
    return FormatString("STAT SRC %i ADDR:\"%s\"\n", number_,
                        isSent ? FormatString("%s:%u", FormatIpAddress(stream.ip).c_str(), stream.port).c_str() : "");
}

CSxRP_CmdSTATDST::Statistics CSxRP_CmdSTATDST::Read() const {
    SxRecvStatus status;
    channel_.GetLastStatus(status);
    return {status.address.GetEndpoint(),
            status.packetSamples,
            status.isReceiving,
            {status.buffer.overruns, status.buffer.underruns, status.lost, status.resyncs}};
}

std::string CSxRP_CmdSTATDST::Describe(bool isUp) const {
    return FormatString("STAT DST %i STREAM:%s RADDR:\"%s:%i\" RTPP:%i\n", number_, isUp ? "UP" : "DOWN",
                        FormatIpAddress(last_.stream.ip).c_str(), last_.stream.port, last_.packetSamples);
}

std::string CSxRP_CmdSTATDST::Print() {
    last_ = Read();
    return Describe(last_.isReceiving);
}

void CSxRP_CmdSTATDST::Poll() {
    constexpr TickMs kQuietMs = 1000;  // however often a stream stumbles
    if (pollTick_ && client_.now - *pollTick_ <= kQuietMs) return;
    pollTick_ = client_.now;
    const Statistics before = std::exchange(last_, Read());
    if (last_ == before) return;
    if (last_.glitches != before.glitches && last_.isReceiving && before.isReceiving) client_.Send(Describe(false));
    client_.Send(Describe(last_.isReceiving));
}

}  // namespace aoip
