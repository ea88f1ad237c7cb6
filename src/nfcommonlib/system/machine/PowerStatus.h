#pragma once

#include <optional>
#include <string_view>

#include "platform/system/PowerSupply.h"

// Mains and battery of this computer, as they were at the construction or the last Refresh.
class CPowerStatus {
public:
    static constexpr int kUnknownPercent = 255;

    // With the option "simulate_battery" it is a charging battery, whatever the computer has.
    explicit CPowerStatus(std::string_view commandLine);
    bool Refresh();  // false when the system does not tell

    bool IsOnMains() const { return power_ && power_->isOnMains; }
    bool HasBattery() const { return power_ && power_->battery; }
    bool IsCharging() const { return GetBattery().isCharging; }
    bool IsLow() const { return GetBatteryPercent() < 33; }
    int GetBatteryPercent() const { return GetBattery().percent.value_or(kUnknownPercent); }

    // --- Idle: no program switches these on ---
    bool IsCritical() const { return GetBatteryPercent() < 5; }
    bool IsHigh() const { return GetBattery().percent > 66; }
    int GetBatteryMinutes() const { return GetBattery().secondsLeft.value_or(0) / 60; }

private:
    using Battery = platform::PowerSupply::Battery;
    Battery GetBattery() const { return HasBattery() ? *power_->battery : Battery{}; }

    const bool isSimulated_;
    std::optional<platform::PowerSupply> power_;
};
