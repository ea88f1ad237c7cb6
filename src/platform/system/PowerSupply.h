#pragma once

#include <optional>
#include <string>

namespace platform {

// Where the computer's power comes from. Batteries of mice and other devices do not count.
struct PowerSupply {
    struct Battery {
        bool isCharging = false;
        std::optional<int> percent;
        std::optional<int> secondsLeft;  // known only while it runs down
    };

    bool isOnMains = true;
    std::optional<Battery> battery;  // the first, where there are several
};

// None when the system does not tell. Tests name a folder of their own.
std::optional<PowerSupply> ReadPowerSupply(const std::string& folder = "/sys/class/power_supply");

}  // namespace platform
