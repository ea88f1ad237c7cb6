#include "stereogen/rds/groups/ServiceGroups.h"

#include <cstdio>
#include <cstdlib>

#include "platform/threads/Clock.h"

namespace {

constexpr int64_t kUnitsPerMinute = 600'000'000;
constexpr int64_t kUnitsPerDay = 1440 * kUnitsPerMinute;
constexpr int kJulianDayOf1601 = -94187;  // Modified Julian Day of 1601-01-01

constexpr int kLanguageVariant = 3;

}  // namespace

bool ClockGroupGenerator::BuildGroup(RdsGroup& group) {
    const auto julianDay = static_cast<uint32_t>(time_.utc / kUnitsPerDay + kJulianDayOf1601);
    const platform::SystemTime utc = platform::FileTimeToSystemTime(time_.utc);
    const int offsetHalfHours = static_cast<int>(time_.localOffset / (30 * kUnitsPerMinute));
    const int offset = std::abs(offsetHalfHours);
    const bool negative = offsetHalfHours < 0;

    group = MakeGroup(4, 0, julianDay >> 15 & 3, static_cast<uint16_t>(julianDay << 1 | utc.hour >> 4),
                      static_cast<uint16_t>((utc.hour & 15) << 12 | utc.minute << 6 | negative << 5 | offset));

    std::snprintf(shown_.Back().characters, sizeof(Text::characters), "%4d/%02d/%02d  %2d:%02d %s %02d:%02d", utc.year,
                  utc.month, utc.day, utc.hour, utc.minute, negative ? "-" : "+", offset / 2, offset % 2 * 30);
    shown_.Publish();
    return true;
}

bool ClockGroupGenerator::GetCurrentText(std::string& text, bool& changed) {
    std::lock_guard lock(shownMutex_);
    changed = shown_.Refresh();
    text = shown_.Front().characters;
    return !text.empty();
}

bool SlowLabelingGenerator::SlowLabelingDue() {
    for (int step = 1; step <= 8; ++step) {
        const int variant = (variant_ + step) % 8;
        if (const int value = service_.slowLabeling[variant]; value > 0) {
            variant_ = variant;
            value_ = value;
            return true;
        }
    }
    // The item number alone travels with an unknown language.
    variant_ = kLanguageVariant;
    value_ = 0;
    return service_.programmeItemNumber > 0;
}

void SlowLabelingGenerator::UseFastRepeat() {
    int left = fastRepeats_;
    if (left > 0) fastRepeats_.compare_exchange_strong(left, left - 1);
}

bool SlowLabelingGenerator::BuildGroup(RdsGroup& group) {
    const int pin = service_.programmeItemNumber;
    group =
        MakeGroup(1, 0, 0, static_cast<uint16_t>(service_.linkageActuator << 15 | variant_ << 12 | (value_ & 0xFFF)),
                  static_cast<uint16_t>(pin > 0 ? pin : 0));
    return true;
}

bool FastSwitchingGenerator::BuildGroup(RdsGroup& group) {
    int left = pending_;
    if (left > 0) pending_.compare_exchange_strong(left, left - 1);
    const int segment = secondPair_ ? 2 : 0;
    secondPair_ = !secondPair_;
    group = MakeGroup(15, 1, ServiceBits(segment), 0, static_cast<uint16_t>(BlockB(15, 1) | ServiceBits(segment + 1)));
    return true;
}
