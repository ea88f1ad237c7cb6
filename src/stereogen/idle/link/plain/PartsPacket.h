#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

// The parts of a piece of composite as an RTP packet. Each packet can be played by itself. All fields are big-endian:
//
//     12 bytes  RTP header: payload type 96, the time stamp counts samples
//      4 bytes  sample rate, Hz
//      2 bytes  pilot phase at the first sample, 65536 to a cycle
//      2 bytes  pilot level
//      8 bytes  for each sample: left, right, RDS, quadrature
//
// Levels are signed, and 8192 is 100 %: a channel of a clipped composite may go well beyond that.
struct PartsPacket {
    static constexpr int kMostSamples = 128;
    static constexpr int kHeaderBytes = 20, kSampleBytes = 8;
    using Bytes = std::array<uint8_t, kHeaderBytes + kSampleBytes * kMostSamples>;

    struct Sample {
        float left, right, rds, quadrature;
    };

    std::span<const uint8_t> Write(Bytes& bytes) const;
    static std::optional<PartsPacket> Read(std::span<const uint8_t> bytes);

    float Composite(int sample) const;  // what a transmitter sends; 1 is 100 %

    uint16_t sequence = 0;
    uint32_t timestamp = 0;
    uint32_t source = 0;
    uint32_t rate = 0;
    float pilot_phase = 0;  // cycles
    float pilot_level = 0;
    int count = 0;
    std::array<Sample, kMostSamples> samples;
};
