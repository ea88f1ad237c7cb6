#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "nfcommonlib/net/packages/Package.h"

// Monitoring audio on the remote link. The client chooses one format for the connection, and then says set by set which
// channels it listens to. Sets are addressed by their number in the master list.
//
//     SetAudioOptions    run with the format
//     ControlAudio       count (16 bits), then set and channel mask (32 bits each) so many times
//     AudioNicam         version, set, frames, count (16 bits each, little-endian), then so many channel blocks
//     AudioVorbisHeader  set (16 bits), version (8 bits), the three header packets
//     AudioVorbisData    set (16 bits), version (8 bits), any number of packets
//     AudioMetadata      set (32 bits), form of its metadata
//     AudioStatus        set and its sample rate (32 bits each)

enum NfTcpAudioFormat : int { kNfTcpNoAudio = 0, kNfTcpNicam = 2, kNfTcpVorbis = 3 };

constexpr int kNfTcpAudioFormatTag = 801;
constexpr uint8_t kNfTcpAudioVersion = 1;  // packages of another one are ignored
constexpr int kNfTcpMaskChannels = 32;

// A Vorbis packet stands behind its length, which has 16 bits.
inline void NfTcpAppendPacket(SimpleComm::CPackage& package, std::span<const uint8_t> packet) {
    if (packet.size() > UINT16_MAX) return;
    package.AppendU16(static_cast<uint16_t>(packet.size()));
    package.Append(packet);
}

// Takes one from the front of the bytes; none when they end too early.
inline std::optional<std::span<const uint8_t>> NfTcpTakePacket(std::span<const uint8_t>& bytes) {
    if (bytes.size() < 2) return std::nullopt;
    const size_t length = size_t{bytes[0]} << 8 | bytes[1];
    if (length > bytes.size() - 2) return std::nullopt;
    const std::span<const uint8_t> packet = bytes.subspan(2, length);
    bytes = bytes.subspan(2 + length);
    return packet;
}
