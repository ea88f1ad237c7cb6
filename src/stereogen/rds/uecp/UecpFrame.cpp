#include "stereogen/rds/uecp/UecpFrame.h"

namespace {

constexpr uint8_t kStart = 0xFE, kStop = 0xFF, kStuff = 0xFD;
constexpr size_t kHeaderBytes = 4, kChecksumBytes = 2;
constexpr size_t kLongestStuffed = 2 * (kHeaderBytes + 255 + kChecksumBytes);

}  // namespace

void UecpFrameReader::Reset() {
    isOpen_ = false;
    collected_.clear();
}

void UecpFrameReader::Read(std::span<const uint8_t> bytes, const std::function<void(std::span<const uint8_t>)>& take) {
    for (uint8_t byte : bytes) {
        if (!isOpen_) {
            isOpen_ = byte == kStart;
        } else if (byte == kStop) {
            take(collected_);
            Reset();
        } else if (collected_.size() < kLongestStuffed) {
            collected_.push_back(byte);
        }
    }
}

uint16_t UecpChecksum(std::span<const uint8_t> bytes) {
    uint16_t crc = 0xFFFF;
    for (uint8_t byte : bytes) {
        crc = static_cast<uint16_t>(crc ^ byte << 8);
        for (int bit = 0; bit < 8; ++bit) crc = static_cast<uint16_t>(crc & 0x8000 ? crc << 1 ^ 0x1021 : crc << 1);
    }
    return crc;
}

std::optional<UecpFrame> DecodeUecpFrame(std::span<const uint8_t> stuffed) {
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i < stuffed.size(); ++i) {
        uint8_t byte = stuffed[i];
        if (byte == kStuff && i + 1 < stuffed.size()) byte = static_cast<uint8_t>(byte + stuffed[++i]);
        bytes.push_back(byte);
    }
    if (bytes.size() <= kHeaderBytes + kChecksumBytes) return std::nullopt;

    const size_t end = bytes.size() - kChecksumBytes;
    const uint16_t sent = static_cast<uint16_t>(bytes[end] << 8 | bytes[end + 1]);
    if (static_cast<uint16_t>(~sent) != UecpChecksum(std::span(bytes).first(end))) return std::nullopt;
    if (kHeaderBytes + bytes[3] != end) return std::nullopt;

    return UecpFrame{.site = bytes[0] << 2 | bytes[1] >> 6,
                     .encoder = bytes[1] & 0x3F,
                     .message = {bytes.begin() + kHeaderBytes, bytes.begin() + static_cast<ptrdiff_t>(end)}};
}
