#include "glimmerout/LcdCommands.h"

#include <algorithm>
#include <utility>

namespace glimmerout {
namespace {

constexpr size_t kHeadBytes = 2, kCrcBytes = 2;
constexpr uint8_t kFullLevel = 100;
constexpr uint8_t kEscape = 4;
constexpr size_t kShortestRun = 4, kLongestRun = 255;

}  // namespace

Bytes CCrystalFontzCommand::Encode() const {
    Bytes bytes = data;
    bytes.insert(bytes.begin(), {type, static_cast<uint8_t>(data.size())});
    const uint16_t crc = Crc16X25(bytes);
    bytes.insert(bytes.end(), {static_cast<uint8_t>(crc), static_cast<uint8_t>(crc >> 8)});
    bytes.insert(bytes.end(), trailer.begin(), trailer.end());
    return bytes;
}

CCrystalFontzCommand MakeGraphicsSetup() {
    return {kGraphics, {0, 2}};
}

CCrystalFontzCommand MakeLights(uint8_t backlight, uint8_t keypad) {
    return {kSetLights, {std::min(backlight, kFullLevel), std::min(keypad, kFullLevel)}};
}

CCrystalFontzCommand MakeLed(int led, uint8_t level) {
    constexpr int kOutputOfFirstLed = 12;
    return {kSetOutput, {static_cast<uint8_t>(kOutputOfFirstLed - led), std::min(level, kFullLevel)}};
}

CCrystalFontzCommand MakeBand(std::span<const uint8_t> picture, int firstRow, int rowCount) {
    return {kGraphics,
            {2, 6, 0, static_cast<uint8_t>(firstRow), kLcdWidth, static_cast<uint8_t>(rowCount)},
            EncodeRuns(picture.subspan(firstRow * kLcdWidth, rowCount * kLcdWidth))};
}

uint16_t Crc16X25(std::span<const uint8_t> bytes) {
    constexpr uint16_t kMirroredPolynomial = 0x8408;
    uint16_t crc = 0xFFFF;
    for (const uint8_t byte : bytes) {
        crc ^= byte;
        for (int bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ kMirroredPolynomial : crc >> 1;
    }
    return static_cast<uint16_t>(~crc);
}

Bytes EncodeRuns(std::span<const uint8_t> pixels) {
    const auto valueAt = [&](size_t at) -> uint8_t { return pixels[at] == kEscape ? kEscape - 1 : pixels[at]; };
    Bytes code;
    for (size_t at = 0; at < pixels.size();) {
        const uint8_t value = valueAt(at);
        size_t count = 1;
        while (count < kLongestRun && at + count + 1 < pixels.size() && valueAt(at + count) == value) ++count;
        if (count >= kShortestRun) {
            code.insert(code.end(), {kEscape, static_cast<uint8_t>(count), value});
        } else {
            code.insert(code.end(), count, value);
        }
        at += count;
    }
    return code;
}

std::optional<Packet> CPacketParser::Add(uint8_t byte) {
    bytes_.push_back(byte);
    if (bytes_.size() < kHeadBytes || bytes_.size() < kHeadBytes + bytes_[1] + kCrcBytes) return std::nullopt;
    const Bytes whole = std::exchange(bytes_, {});
    const auto crc = whole.end() - kCrcBytes;
    if (Crc16X25({whole.begin(), crc}) != (crc[0] | crc[1] << 8)) return std::nullopt;
    return Packet{whole[0], {whole.begin() + kHeadBytes, crc}};
}

}  // namespace glimmerout
