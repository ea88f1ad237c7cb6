#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// What is said to the LCD module and by it. A packet, both ways:
//
//     type | length of the payload | payload | CRC-16/X-25 of these, low byte first
namespace glimmerout {

using Bytes = std::vector<uint8_t>;

inline constexpr int kLcdWidth = 244, kLcdHeight = 68;
inline constexpr int kBandRows = 17;  // the most that one command carries: up to 4.3 s on the line

enum CommandType : uint8_t {
    kPing = 0,
    kGetText = 1,
    kWriteFlash = 2,
    kReadFlash = 3,
    kStoreBootState = 4,
    kClearScreen = 6,
    kSetContrast = 13,
    kSetLights = 14,
    kSetOutput = 34,
    kGraphics = 40,
};
inline constexpr uint8_t kAnswerBits = 0x40, kErrorBits = 0xC0;  // or-ed to the command's type

struct CCrystalFontzCommand {
    uint8_t type = kPing;
    Bytes data = {};
    Bytes trailer = {};  // follows the packet as it is, without a CRC
    bool retry = true;

    Bytes Encode() const;
};

CCrystalFontzCommand MakeGraphicsSetup();
CCrystalFontzCommand MakeLights(uint8_t backlight, uint8_t keypad);  // levels end at 100
CCrystalFontzCommand MakeLed(int led, uint8_t level);
CCrystalFontzCommand MakeBand(std::span<const uint8_t> picture, int firstRow, int rowCount);  // of a whole picture

uint16_t Crc16X25(std::span<const uint8_t> bytes);

// Runs of 4 to 255 equal bytes become 4, count, value. A pixel of 4 is sent as 3, and the last pixel always by itself,
// as the module's own software does.
Bytes EncodeRuns(std::span<const uint8_t> pixels);

struct Packet {
    uint8_t type;
    Bytes payload;
};

// Puts received bytes together. A packet with a wrong CRC is dropped.
class CPacketParser {
public:
    std::optional<Packet> Add(uint8_t byte);
    bool IsInsidePacket() const { return !bytes_.empty(); }

private:
    Bytes bytes_;
};

}  // namespace glimmerout
