#include "aoip/wire/RtpPacket.h"

#include <algorithm>

#include "aoip/wire/StreamKinds.h"

namespace aoip {

namespace {

constexpr uint8_t kVersion2 = 0x80, kHasPadding = 0x20, kHasExtension = 0x10, kSourceCountMask = 0x0F;
constexpr size_t kWordBytes = 4;
constexpr int32_t kFullScale = 1 << 23;

int32_t ReadSample(const uint8_t* bytes, const PcmFormat& format) {
    if (format.bits == 24) return static_cast<int8_t>(bytes[0]) * 65536 + (bytes[1] << 8 | bytes[2]);
    const int high = format.isLittleEndian ? 1 : 0;
    return static_cast<int8_t>(bytes[high]) * 65536 + (bytes[1 - high] << 8);
}

}  // namespace

std::optional<RtpPacket> ReadRtpPacket(Bytes datagram) {
    if (datagram.size() <= kRtpHeaderBytes) return std::nullopt;
    size_t start = kRtpHeaderBytes + kWordBytes * (datagram[0] & kSourceCountMask);
    if (datagram[0] & kHasExtension) {
        if (start + kWordBytes > datagram.size()) return std::nullopt;
        start += kWordBytes * (1 + ReadField<uint16_t>(datagram, start + 2));
    }
    const size_t padding = datagram[0] & kHasPadding ? datagram.back() : 0;
    if (start + padding >= datagram.size()) return std::nullopt;
    return RtpPacket{{datagram[kRtpPayloadTypeAt], ReadField<uint16_t>(datagram, 2), ReadField<uint32_t>(datagram, 4)},
                     datagram.subspan(start, datagram.size() - start - padding)};
}

void UnpackSamples(Bytes payload, const PcmFormat& format, std::span<int32_t* const> rows) {
    const int frameBytes = format.GetFrameBytes();
    const int frames = static_cast<int>(payload.size()) / frameBytes;
    for (int c = 0; c < std::ssize(rows); ++c) {
        if (c < format.channels) {
            const uint8_t* const first = payload.data() + c * format.bits / 8;
            for (int i = 0; i < frames; ++i) rows[c][i] = ReadSample(first + i * frameBytes, format);
        } else if (c == 1) {
            std::copy_n(rows[0], frames, rows[c]);
        } else {
            std::fill_n(rows[c], frames, 0);
        }
    }
}

size_t WriteRtpPacket(std::span<uint8_t> packet, const RtpHeader& header, const PcmFormat& format,
                      const int32_t* const* rows, int frames) {
    const size_t length = kRtpHeaderBytes + static_cast<size_t>(frames) * format.GetFrameBytes();
    if (length > std::min(packet.size(), kRtpHeaderBytes + kMaxPayloadBytes)) return 0;
    packet[0] = kVersion2;
    packet[kRtpPayloadTypeAt] = header.payloadType;
    WriteField<uint16_t>(packet, 2, header.sequence);
    WriteField<uint32_t>(packet, 4, header.timestamp);
    WriteField<uint32_t>(packet, 8, 0);  // synchronisation source
    uint8_t* out = packet.data() + kRtpHeaderBytes;
    for (int i = 0; i < frames; ++i) {
        for (int c = 0; c < format.channels; ++c) {
            const int32_t sample = std::clamp(rows[c][i], -kFullScale, kFullScale - 1);
            *out++ = static_cast<uint8_t>(sample >> 16);
            *out++ = static_cast<uint8_t>(sample >> 8);
            if (format.bits == 24) *out++ = static_cast<uint8_t>(sample);
        }
    }
    return length;
}

}  // namespace aoip
