#pragma once

#include <optional>

#include "aoip/wire/NetworkOrder.h"

// RTP packets (RFC 3550) with linear PCM. Samples are 24-bit values in 32-bit words, one row for each channel.

namespace aoip {

inline constexpr size_t kRtpHeaderBytes = 12, kRtpPayloadTypeAt = 1;

struct RtpHeader {
    uint8_t payloadType = 0;  // with the marker bit
    uint16_t sequence = 0;
    uint32_t timestamp = 0;
};

struct PcmFormat {
    int channels = 2;
    int bits = 24;                // or 16
    bool isLittleEndian = false;  // 16 bits only, and only when read

    int GetFrameBytes() const { return channels * bits / 8; }
};

struct RtpPacket {
    RtpHeader header;
    Bytes payload;  // without contributing sources, extension and padding; a view into the datagram
};

std::optional<RtpPacket> ReadRtpPacket(Bytes datagram);  // none unless it is whole and has a payload

// A mono stream fills the first two rows; further rows without a channel become silent.
void UnpackSamples(Bytes payload, const PcmFormat& format, std::span<int32_t* const> rows);

// Clips the samples. The length of the packet, or 0 when it would be too long for a network.
size_t WriteRtpPacket(std::span<uint8_t> packet, const RtpHeader& header, const PcmFormat& format,
                      const int32_t* const* rows, int frames);

}  // namespace aoip
