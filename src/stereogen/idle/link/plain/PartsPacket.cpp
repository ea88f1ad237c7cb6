#include "stereogen/idle/link/plain/PartsPacket.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr uint32_t kVersionAndType = 0x8060;
constexpr float kFullModulation = 8192, kCycle = 65536;
constexpr double kSentPilotHz = 19000;

}  // namespace

std::span<const uint8_t> PartsPacket::Write(Bytes& bytes) const {
    size_t size = 0;
    const auto put = [&](int64_t value, int width) {
        while (width-- > 0) bytes[size++] = static_cast<uint8_t>(value >> 8 * width);
    };
    const auto put_level = [&](float level) {
        put(std::lrint(std::clamp(level * kFullModulation, -32768.0f, 32767.0f)), 2);
    };
    put(kVersionAndType, 2);
    put(sequence, 2);
    for (const uint32_t word : {timestamp, source, rate}) put(word, 4);
    put(std::lrint(pilot_phase * kCycle), 2);
    put_level(pilot_level);
    for (const Sample& sample : std::span(samples).first(count)) {
        for (const float part : {sample.left, sample.right, sample.rds, sample.quadrature}) put_level(part);
    }
    return std::span(bytes).first(size);
}

std::optional<PartsPacket> PartsPacket::Read(std::span<const uint8_t> bytes) {
    if (bytes.size() < kHeaderBytes || bytes.size() > sizeof(Bytes)) return std::nullopt;
    size_t position = 0;
    const auto take = [&](int width) {
        uint32_t value = 0;
        while (width-- > 0) value = value << 8 | bytes[position++];
        return value;
    };
    const auto take_level = [&] { return static_cast<int16_t>(take(2)) / kFullModulation; };
    if (take(2) != kVersionAndType) return std::nullopt;
    PartsPacket packet{.sequence = static_cast<uint16_t>(take(2)),
                       .timestamp = take(4),
                       .source = take(4),
                       .rate = take(4),
                       .pilot_phase = static_cast<float>(take(2)) / kCycle,
                       .pilot_level = take_level(),
                       .count = static_cast<int>(bytes.size() - kHeaderBytes) / kSampleBytes};
    if (packet.rate == 0) return std::nullopt;
    for (int i = 0; i < packet.count; ++i) packet.samples[i] = {take_level(), take_level(), take_level(), take_level()};
    return packet;
}

float PartsPacket::Composite(int sample) const {
    const auto [left, right, rds, quadrature] = samples[sample];
    const double p = 2 * std::numbers::pi * (pilot_phase + sample * kSentPilotHz / rate);
    return static_cast<float>((left + right) / 2 + (left - right) / 2 * std::sin(2 * p) + quadrature * std::cos(2 * p) +
                              pilot_level * std::sin(p) + 2 * rds * std::sin(3 * p));
}
