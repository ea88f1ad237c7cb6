#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// What travels on a card's SPI bus: frames of 32-bit words for the FPGA, packets of bytes for the QM432. On the serial
// line each byte is two hexadecimal digits and a blank.
namespace serialcommdev {

using Bytes = std::vector<uint8_t>;

inline constexpr int kFpgaDevice = 7, kQm432Device = 12;

std::optional<uint8_t> ParseHexByte(std::string_view text);   // its first two characters
std::optional<uint32_t> ParseHexWord(std::string_view text);  // "12 34 56 78"
void AppendBigEndian(Bytes& bytes, uint32_t value, int width);

// --- FPGA ---

uint32_t SPIChecksum(std::span<const uint32_t> words);  // with it the words add up to 0
// Preamble, header (length and register), data, checksum.
std::vector<uint32_t> BuildSPIFrame(uint16_t address, std::span<const uint32_t> data);

// --- QM432 ---

// Polynomial 0x8005 without the sixteen zero bits that the usual CRC-16 appends: "123456789" gives 0xD52E.
uint16_t DolbySPICrc16(std::span<const uint8_t> bytes);
// Sync, length, sequence number, type, inner length, payload, CRC.
Bytes BuildDolbySPIPacket(uint8_t sequence, uint8_t type, std::span<const uint8_t> payload);

// Finds the answer to one packet among the bytes that the QM432 clocks out.
class CDolbySPIParser {
public:
    CDolbySPIParser(uint8_t sequence, size_t maxPacketBytes) : sequence_(sequence), maxPacketBytes_(maxPacketBytes) {}

    void ParseDolbySPIBytes(std::string_view hexText);
    bool IsInsidePacket() const { return syncBytes_ > 0; }
    bool IsComplete() const { return isComplete_; }

    // Of a complete packet.
    bool HasGoodCrc() const;
    Bytes GetResponse() const;  // its type, then its payload

private:
    void Take(uint8_t byte);
    void SearchAgain();
    uint32_t ReadNumber(size_t at, size_t width) const;

    const uint8_t sequence_;
    const size_t maxPacketBytes_;
    size_t syncBytes_ = 0;  // found so far
    Bytes packet_;          // what has followed them
    bool isComplete_ = false;
};

}  // namespace serialcommdev
