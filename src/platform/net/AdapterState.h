#pragma once

#include <cstdint>
#include <string>

namespace platform {

// How one network adapter is set up now. Addresses are IPv4 in host order, 0 for none.
struct AdapterState {
    uint32_t address = 0, netmask = 0, gateway = 0;
    bool isDhcp = false;  // its address is leased
    bool hasLink = false;
    int speedMbits = 0;  // 0 when the driver does not tell
};
AdapterState ReadAdapterState(const std::string& name);

}  // namespace platform
