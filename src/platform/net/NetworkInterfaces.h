#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {

struct NetworkInterface {
    std::string name;
    std::string description;                // its kind in words, then its driver
    std::vector<uint8_t> address;           // of the hardware; empty for loopback and tunnels
    std::vector<uint8_t> permanentAddress;  // as made; empty when the driver does not tell
    bool isAddressSetByHand = false;
    bool isUp = false;  // and connected
    std::vector<std::string> ipv4;
    std::vector<std::string> lower;  // what a bridge, bond or VLAN is made of
};

// In the system's order; none when the system gives no list.
std::optional<std::vector<NetworkInterface>> ListNetworkInterfaces();

// Whether a connection to this IPv4 address, in host order, would end on this machine. Asked for every connection, so
// that an address which came or went meanwhile counts.
bool IsOwnAddress(uint32_t ip);

}  // namespace platform
