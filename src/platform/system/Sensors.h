#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform {

// A thermometer or a fan of the computer.
struct Sensor {
    enum class Kind { Temperature /* degrees Celsius */, Fan /* revolutions a minute */ };

    Kind kind;
    std::string name;
    std::optional<double> critical;  // of a temperature, where its maker has given one
    std::string path;

    std::optional<double> Read() const;  // none while it does not answer
};

// Those that answer, chip by chip. Tests name a folder of their own.
std::vector<Sensor> ListSensors(const std::string& folder = "/sys/class/hwmon");

}  // namespace platform
