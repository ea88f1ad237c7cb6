#include "platform/system/Sensors.h"

#include <cstdlib>

#include "platform/files/FactFile.h"
#include "platform/files/File.h"

namespace platform {
namespace {

constexpr int kMostOfAKind = 32;  // on one chip; their numbers have gaps
constexpr double kPerDegree = 1000;

std::optional<double> ReadNumber(const std::string& path, double unit) {
    const std::string text = ReadFact(path);
    return text.empty() ? std::nullopt : std::optional(std::atof(text.c_str()) / unit);
}

void AddSensors(const std::string& chip, Sensor::Kind kind, const std::string& prefix, std::vector<Sensor>& sensors) {
    for (int number = 1; number <= kMostOfAKind; ++number) {
        const std::string channel = prefix + std::to_string(number);
        Sensor sensor{.kind = kind, .path = chip + channel + "_input"};
        if (!sensor.Read()) continue;
        sensor.name = ReadFact(chip + channel + "_label");
        if (sensor.name.empty()) sensor.name = ReadFact(chip + "name") + " " + std::to_string(number);
        const auto critical = ReadNumber(chip + channel + "_crit", kPerDegree);
        if (critical > 0) sensor.critical = critical;  // chips that were never set up say 0
        sensors.push_back(sensor);
    }
}

}  // namespace

std::optional<double> Sensor::Read() const {
    return ReadNumber(path, kind == Kind::Temperature ? kPerDegree : 1);
}

std::vector<Sensor> ListSensors(const std::string& folder) {
    std::vector<Sensor> sensors;
    for (const FileInfo& entry : ListFolder(folder)) {
        const std::string chip = folder + "/" + entry.name + "/";
        AddSensors(chip, Sensor::Kind::Temperature, "temp", sensors);
        AddSensors(chip, Sensor::Kind::Fan, "fan", sensors);
    }
    return sensors;
}

}  // namespace platform
