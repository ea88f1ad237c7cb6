#include "nfgpio/dayparts/WeeklyTime.h"

#include <cstdlib>

namespace nfgpio {
namespace {

constexpr int64_t kDayS = 86400;
constexpr int64_t kWindowS = 29;
constexpr int64_t kLargestSummerShiftS = 2 * 3600;
constexpr int kFirstWeekday = 1;  // 1601 began on a Monday

}  // namespace

std::optional<LocalSeconds> WeeklyTime::FindBetween(LocalSeconds from, LocalSeconds to) const {
    for (int64_t day = from / kDayS; day <= to / kDayS; ++day) {
        const LocalSeconds due = day * kDayS + secondOfDay;
        if (days[(day + kFirstWeekday) % days.size()] && due >= from && due <= to) return due;
    }
    return std::nullopt;
}

CWallClock::Reading CWallClock::Read(int64_t utcSeconds, const ZoneRule& zoneAt) {
    const int64_t zoneSeconds = zoneAt(utcSeconds);
    Reading reading{.now = utcSeconds + zoneSeconds};
    if (utcSeconds_) reading.previous = *utcSeconds_ + zoneSeconds_;
    const int64_t shift = zoneSeconds - zoneSeconds_;
    if (shift != 0 && std::abs(shift) <= kLargestSummerShiftS && utcSeconds_ &&
        std::abs(utcSeconds - *utcSeconds_) <= kWindowS && zoneAt(*utcSeconds_) == zoneSeconds_) {
        const LocalSeconds before = *utcSeconds_ + zoneSeconds_;
        if (shift > 0) reading.skippedFrom = before + 1;
        if (shift < 0) {
            repeatedFrom_ = reading.now;
            repeatedTo_ = before + kWindowS;
        }
    }
    reading.isRepeated = reading.now >= repeatedFrom_ && reading.now <= repeatedTo_;
    utcSeconds_ = utcSeconds;
    zoneSeconds_ = zoneSeconds;
    return reading;
}

std::optional<LocalSeconds> CWeeklyTrigger::Evaluate(const std::optional<WeeklyTime>& time,
                                                     const CWallClock::Reading& clock) {
    if (!time) return armedFor_ = std::nullopt;

    // Somebody has corrected a clock that was far ahead: all that it made fire was too early, and comes again.
    if (clock.previous && !clock.isRepeated && *clock.previous - clock.now > kWindowS) firedFor_.reset();
    std::optional<LocalSeconds> due = time->FindBetween(clock.now - kWindowS, clock.now);
    if (due != armedFor_ || due == firedFor_) due.reset();
    if (clock.skippedFrom && !due) due = time->FindBetween(*clock.skippedFrom, clock.now);
    if (due) {
        firedFor_ = due;
        armedFor_.reset();
    }
    if (const auto coming = time->FindBetween(clock.now + 1, clock.now + kWindowS)) armedFor_ = coming;
    return due;
}

}  // namespace nfgpio
