#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// Texts of network addresses and errors. IPv4 addresses are 32-bit values in host order; 0 is "none".

inline constexpr uint32_t kLocalhost = 0x7F000001;

// Four decimal parts; "*" matches anything and reads as 0. The mask has 255 for every other part. 0 for other texts.
uint32_t ParseIpAddressMask(std::string_view text, uint32_t* mask = nullptr);

struct IpAddressAndMask {
    uint32_t address = 0;
    uint32_t mask = 0;
    bool operator==(const IpAddressAndMask&) const = default;
};
// "192.168.1.*" or "192.168.1.0/255.255.255.0".
IpAddressAndMask ParseIpMaskText(std::string_view text);

uint32_t ParseIpAddressPort(std::string_view text, int& port);  // "10.0.0.1:8080"; port 0 without one

std::string FormatIpAddress(uint32_t address);

// Six pairs of hexadecimal digits with "-" or ":" between them.
using MacAddress = std::array<uint8_t, 6>;
bool ParseMacAddress(std::string_view text, MacAddress& address);  // zeros when it is none

const char* WsaErrorName(int code);  // "WSAECONNRESET"; "UNKNOWN" for codes that logs do not name

// --- Idle: no program switches these on ---

bool IsMacAddressText(std::string_view text);
