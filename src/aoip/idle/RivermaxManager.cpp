#include "aoip/idle/RivermaxManager.h"

#include <algorithm>

#include "aoip/wire/RtpPacket.h"
#include "aoip/wire/Sdp.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

std::atomic<CRivermaxManager*> processManager{nullptr};

constexpr std::pair<int, const char*> kStatusNames[] = {{0, "OK"},
                                                        {1, "ERR_NO_HW_RESOURCES"},
                                                        {2, "ERR_NO_FREE_CHUNK"},
                                                        {3, "ERR_NO_CHUNK_TO_SEND"},
                                                        {4, "ERR_HW_SEND_QUEUE_FULL"},
                                                        {5, "ERR_NO_MEMORY"},
                                                        {6, "ERR_NOT_INITIALAZED"},
                                                        {7, "ERR_NOT_IMPLEMENTED"},
                                                        {8, "ERR_NO_DEVICE"},
                                                        {9, "ERR_BUSY"},
                                                        {10, "ERR_CANCELLED"},
                                                        {11, "ERR_HW_COMPLETION_ISSUE"},
                                                        {13, "ERR_UNKNOWN_ISSUE"},
                                                        {14, "ERR_NO_ATTACH"},
                                                        {15, "ERR_STEERING_ISSUE"},
                                                        {16, "ERR_METHOD_NOT_SUPPORTED_BY_STREAM"},
                                                        {17, "ERR_CHECKSUM_ISSUE"},
                                                        {18, "ERR_DESTINATION_UNREACHABLE"},
                                                        {19, "ERR_MEMORY_REGISTRATION"},
                                                        {21, "ERR_NO_DEPENDENCY"},
                                                        {30, "ERR_EXCEEDS_LIMIT"},
                                                        {31, "ERR_UNSUPPORTED"},
                                                        {50, "INVALID_PARAMETER_MIX"},
                                                        {70, "SIGNAL"}};

constexpr int DivideUp(int value, int unit) {
    return (value + unit - 1) / unit;
}

}  // namespace

RivermaxGeometry RivermaxGeometry::Of(int kind, int packetSamples) {
    constexpr int kCacheLineBytes = 64, kChunkUs = 10000;
    RivermaxGeometry geometry;
    geometry.packetUs = std::max(packetSamples * 1'000'000 / StreamKindSampleRate(kind), 1);
    geometry.packetsPerSecond = 1'000'000 / geometry.packetUs;
    const PcmFormat format{StreamKindChannels(kind), StreamKindSampleBits(kind)};
    geometry.packetBytes = static_cast<int>(kRtpHeaderBytes) + packetSamples * format.GetFrameBytes();
    geometry.strideBytes = DivideUp(geometry.packetBytes, kCacheLineBytes) * kCacheLineBytes;
    geometry.stridesPerChunk = std::max(kChunkUs / geometry.packetUs, 1) * (geometry.packetUs >= kChunkUs / 2 ? 2 : 1);
    geometry.chunks = DivideUp(geometry.packetsPerSecond, geometry.stridesPerChunk);
    return geometry;
}

std::string RivermaxStatusName(int code) {
    constexpr int kBeforeFirstParameter = 50, kParameters = 10;
    if (const int n = code - kBeforeFirstParameter; n >= 1 && n <= kParameters)
        return FormatString("RMAX_ERR_INVALID_PARAM_%i", n);
    for (const auto& [known, name] : kStatusNames) {
        if (known == code) return std::string("RMAX_") + name;
    }
    return FormatString("RMAX_UNKNOWN[%i]", code);
}

void SetRivermaxManager(CRivermaxManager* manager) {
    processManager = manager;
}

CRivermaxManager* GetRivermaxManager() {
    return processManager;
}

bool IsRivermaxAvailable() {
    return GetRivermaxManager() && GetRivermaxManager()->IsReady();
}

int CSoftwareRivermax::CreateStream(const std::string& sdp, const RivermaxGeometry& geometry, int& streamId) {
    constexpr int kDscp = 34, kTimeToLive = 64;
    SxSdpInfo info;
    if (!CSxSDP_Parse().Parse(sdp, info, false) || info.stream.sources.empty()) return kInvalidSdp;
    Output output{.packetBytes = static_cast<size_t>(geometry.packetBytes)};
    for (const size_t i : {0, 1}) {
        const SxStreamAddress& address = i == 0 ? info.stream : info.stream.twin;
        platform::CSocket& socket = output.sockets[i];
        if (address.sources.empty()) continue;
        if (!socket.Open(platform::CSocket::Kind::Udp) || !socket.Bind({address.sources[0], 0})) return kNoDevice;
        socket.SetBlocking(false);
        socket.SetMulticastSend(address.sources[0], kTimeToLive, true);
        socket.SetTypeOfService(kDscp, 0);
        output.destinations[i] = address.GetEndpoint();
    }
    const CGrabSimpleCritSec grab(&mutex_, "CreateStream");
    streamId = nextId_++;
    outputs_[streamId] = std::move(output);
    return kOk;
}

int CSoftwareRivermax::CommitChunk(int streamId, Bytes packets) {
    const CGrabSimpleCritSec grab(&mutex_, "CommitChunk");
    Output& output = outputs_.at(streamId);
    bool hasSent = false;
    for (size_t at = 0; at < packets.size(); at += output.packetBytes) {
        for (const size_t i : {0, 1}) {
            platform::CSocket& socket = output.sockets[i];
            if (socket.IsOpen())
                hasSent |= socket.SendTo(packets.subspan(at, output.packetBytes), output.destinations[i]) > 0;
        }
    }
    return hasSent ? kOk : kNoFreeChunk;
}

int CSoftwareRivermax::DestroyStream(int streamId) {
    const CGrabSimpleCritSec grab(&mutex_, "DestroyStream");
    outputs_.erase(streamId);
    return kOk;
}

}  // namespace aoip
