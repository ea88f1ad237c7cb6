#include "serialcommdev/link/SpiFrames.h"

#include <array>
#include <numeric>

#include "nfcommonlib/text/StringHelpers.h"

namespace serialcommdev {
namespace {

constexpr size_t kCharactersPerByte = 3;
constexpr uint32_t kFpgaPreamble = 0x0A0A0A0A;

// Places in a packet, counted from behind its sync bytes.
constexpr std::array<uint8_t, 4> kSync = {0x0B, 0x77, 0x0B, 0x74};
constexpr size_t kLengthBytes = 4, kCrcBytes = 2;
constexpr size_t kSequenceAt = 4, kTypeAt = 5, kInnerLengthAt = 6, kPayloadAt = 10;
constexpr size_t kEmptyPacketBytes = kPayloadAt + kCrcBytes;

}  // namespace

std::optional<uint8_t> ParseHexByte(std::string_view text) {
    if (text.size() < 2 || HexDigit(text[0]) < 0 || HexDigit(text[1]) < 0) return std::nullopt;
    return static_cast<uint8_t>(HexDigit(text[0]) * 16 + HexDigit(text[1]));
}

std::optional<uint32_t> ParseHexWord(std::string_view text) {
    if (text.size() < 11 || text[2] != ' ' || text[5] != ' ' || text[8] != ' ') return std::nullopt;
    uint32_t word = 0;
    for (size_t i = 0; i < 4; ++i) {
        const auto byte = ParseHexByte(text.substr(i * kCharactersPerByte));
        if (!byte) return std::nullopt;
        word = word << 8 | *byte;
    }
    return word;
}

void AppendBigEndian(Bytes& bytes, uint32_t value, int width) {
    for (int i = width - 1; i >= 0; --i) bytes.push_back(static_cast<uint8_t>(value >> (8 * i)));
}

// --- FPGA ---

uint32_t SPIChecksum(std::span<const uint32_t> words) {
    return 0U - std::accumulate(words.begin(), words.end(), 0U);
}

std::vector<uint32_t> BuildSPIFrame(uint16_t address, std::span<const uint32_t> data) {
    const auto length = static_cast<uint32_t>(data.size() + 2);  // with header and checksum
    std::vector<uint32_t> frame{kFpgaPreamble, length << 16 | address};
    for (const uint32_t word : data) frame.push_back(word);
    frame.push_back(SPIChecksum(std::span(frame).subspan(1)));
    return frame;
}

// --- QM432 ---

uint16_t DolbySPICrc16(std::span<const uint8_t> bytes) {
    constexpr uint32_t kPolynomial = 0x18005, kCarry = 0x10000;
    uint32_t remainder = 0;
    for (const uint8_t byte : bytes) {
        for (int bit = 7; bit >= 0; --bit) {
            remainder = remainder << 1 | (byte >> bit & 1U);
            if (remainder & kCarry) remainder ^= kPolynomial;
        }
    }
    return static_cast<uint16_t>(remainder);
}

Bytes BuildDolbySPIPacket(uint8_t sequence, uint8_t type, std::span<const uint8_t> payload) {
    Bytes packet(kSync.begin(), kSync.end());
    AppendBigEndian(packet, static_cast<uint32_t>(payload.size() + kEmptyPacketBytes), kLengthBytes);
    packet.push_back(sequence);
    packet.push_back(type);
    AppendBigEndian(packet, static_cast<uint32_t>(payload.size() + kLengthBytes), kLengthBytes);
    packet.insert(packet.end(), payload.begin(), payload.end());
    AppendBigEndian(packet, DolbySPICrc16(std::span(packet).subspan(kSync.size())), kCrcBytes);
    return packet;
}

void CDolbySPIParser::ParseDolbySPIBytes(std::string_view hexText) {
    for (size_t at = 0; at + kCharactersPerByte <= hexText.size() && !isComplete_; at += kCharactersPerByte) {
        Take(ParseHexByte(hexText.substr(at)).value_or(0));  // the CRC tells
    }
}

// Four more bytes are clocked out behind a packet's end.
void CDolbySPIParser::Take(uint8_t byte) {
    if (syncBytes_ < kSync.size()) {
        syncBytes_ = byte == kSync[syncBytes_] ? syncBytes_ + 1 : 0;
        return;
    }
    packet_.push_back(byte);
    if (packet_.size() < kLengthBytes) return;
    const uint64_t length = ReadNumber(0, kLengthBytes);
    if (length < kEmptyPacketBytes || length + kLengthBytes > maxPacketBytes_) return SearchAgain();
    if (packet_.size() < length + kLengthBytes) return;

    const bool lengthsAgree = ReadNumber(kInnerLengthAt, kLengthBytes) == length - kInnerLengthAt - kCrcBytes;
    if (packet_[kSequenceAt] != sequence_ || !lengthsAgree) return SearchAgain();
    packet_.resize(length);
    isComplete_ = true;
}

void CDolbySPIParser::SearchAgain() {
    syncBytes_ = 0;
    packet_.clear();
}

uint32_t CDolbySPIParser::ReadNumber(size_t at, size_t width) const {
    uint32_t number = 0;
    for (const uint8_t byte : std::span(packet_).subspan(at, width)) number = number << 8 | byte;
    return number;
}

bool CDolbySPIParser::HasGoodCrc() const {
    const size_t crcAt = packet_.size() - kCrcBytes;
    return DolbySPICrc16(std::span(packet_).first(crcAt)) == ReadNumber(crcAt, kCrcBytes);
}

Bytes CDolbySPIParser::GetResponse() const {
    Bytes response(packet_.begin() + kPayloadAt - 1, packet_.end() - kCrcBytes);
    response.front() = packet_[kTypeAt];
    return response;
}

}  // namespace serialcommdev
