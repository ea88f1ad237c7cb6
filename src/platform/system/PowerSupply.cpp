#include "platform/system/PowerSupply.h"

#include <cstdlib>

#include "platform/files/FactFile.h"
#include "platform/files/File.h"

namespace platform {
namespace {

std::optional<int> ReadLevel(const std::string& path) {
    const std::string text = ReadFact(path);
    return text.empty() ? std::nullopt : std::optional(std::atoi(text.c_str()));
}

// A battery counts either in energy and power or in charge and current, both by the hour.
std::optional<int> ReadSecondsLeft(const std::string& supply) {
    for (const auto& [stockFile, drainFile] : {std::pair{"energy_now", "power_now"}, {"charge_now", "current_now"}}) {
        const auto stock = ReadLevel(supply + stockFile);
        const int drain = std::abs(ReadLevel(supply + drainFile).value_or(0));
        if (stock && drain > 0) return static_cast<int>(int64_t{*stock} * 3600 / drain);
    }
    return std::nullopt;
}

}  // namespace

std::optional<PowerSupply> ReadPowerSupply(const std::string& folder) {
    if (!FolderExists(folder)) return std::nullopt;
    PowerSupply power;
    for (const FileInfo& entry : ListFolder(folder)) {
        const std::string supply = folder + "/" + entry.name + "/";
        if (ReadFact(supply + "type") != "Battery" || ReadFact(supply + "scope") == "Device") continue;
        const std::string status = ReadFact(supply + "status");
        if (status == "Discharging") power.isOnMains = false;
        if (power.battery) continue;
        power.battery = {.isCharging = status == "Charging",
                         .percent = ReadLevel(supply + "capacity"),
                         .secondsLeft = power.isOnMains ? std::nullopt : ReadSecondsLeft(supply)};
    }
    return power;
}

}  // namespace platform
