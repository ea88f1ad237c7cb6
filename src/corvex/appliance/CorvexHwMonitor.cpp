#include "corvex/appliance/CorvexHwMonitor.h"

#include <algorithm>

#include "corvex/StatusRows.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

using Kind = platform::Sensor::Kind;

constexpr int kMostOfAKind = 8;
constexpr double kUsualCriticalCelsius = 85;
constexpr double kCooledCelsius = 5;  // below the critical temperature, around which a throttled processor stays

struct Look {
    Kind kind;
    const char* key;
    const char* titles;  // behind the sensor's name
};
constexpr Look kLooks[] = {{Kind::Temperature, "status_temp{n}", ": %.0f \260C|T{n}: %.0f \260C"},
                           {Kind::Fan, "status_fan{n}", ": %.0f rpm|F{n}: %.0f rpm"}};

CNfParameter* Add(CNfBuilder& tree, const NfRow& row, int i = 0) {
    auto parameter = NfMakeParameter(row, nullptr, i);
    tree.splitter.Add(parameter.get());
    return tree.AddParameter(std::move(parameter));
}

// Titles are formats, and have variants.
std::string AsTitle(std::string name) {
    SearchReplace(name, "%", "%%");
    std::ranges::replace(name, '|', '/');
    return name;
}

}  // namespace

void CCorvexHwMonitor::Declare(CNfBuilder& tree, const std::vector<platform::Sensor>& sensors) {
    *this = {};
    for (const Look& look : kLooks) {
        int count = 0;
        for (const platform::Sensor& sensor : sensors) {
            if (sensor.kind != look.kind || count == kMostOfAKind) continue;
            const std::string title = AsTitle(sensor.name) + look.titles;
            readouts_.push_back({sensor, Add(tree, ReadoutRow(look.key, title.c_str(), nfint), count++)});
        }
        if (look.kind == Kind::Temperature && count > 0) {
            alarm_ = Add(tree, AlarmRow("alarm_temperature", "Temperature Too High|Too Hot"));
        }
    }
}

void CCorvexHwMonitor::Update() {
    for (auto& [sensor, parameter, isTooHot] : readouts_) {
        const auto value = sensor.Read();
        if (value) parameter->SetValueFloat(nullptr, *value);
        const double limit = sensor.critical.value_or(kUsualCriticalCelsius) - (isTooHot ? kCooledCelsius : 0);
        isTooHot = sensor.kind == Kind::Temperature && value && *value > limit;
    }
    if (alarm_) alarm_->SetValue(nullptr, std::ranges::any_of(readouts_, &Readout::isTooHot));
}
