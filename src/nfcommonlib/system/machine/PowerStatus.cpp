#include "nfcommonlib/system/machine/PowerStatus.h"

#include "nfcommonlib/system/settings/OptionTexts.h"

CPowerStatus::CPowerStatus(std::string_view commandLine) : isSimulated_(HasOption(commandLine, "simulate_battery")) {
    Refresh();
}

bool CPowerStatus::Refresh() {
    constexpr platform::PowerSupply kSimulated = {.isOnMains = true, .battery = Battery{true, 73, 73}};
    power_ = isSimulated_ ? kSimulated : platform::ReadPowerSupply();
    return power_.has_value();
}
