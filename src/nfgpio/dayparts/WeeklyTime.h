#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>

namespace nfgpio {

using LocalSeconds = int64_t;  // on the clock at the wall, since 1601

// A time of day on some days of the week.
struct WeeklyTime {
    std::array<bool, 7> days{};  // from Sunday
    int secondOfDay = 0;

    // The first time that it comes in this span, both ends included.
    std::optional<LocalSeconds> FindBetween(LocalSeconds from, LocalSeconds to) const;
};

// Follows the local clock, and tells the changes of summer time from a clock or time zone that somebody has set.
class CWallClock {
public:
    struct Reading {
        LocalSeconds now = 0;
        std::optional<LocalSeconds> previous;     // what the clock showed at the reading before
        std::optional<LocalSeconds> skippedFrom;  // summer time has just begun: the seconds from here to now never came
        bool isRepeated = false;                  // it has ended, and the clock has shown this time before
    };

    // What the time zone that is set now adds to a time in UTC, in seconds.
    using ZoneRule = std::function<int64_t(int64_t utcSeconds)>;

    Reading Read(int64_t utcSeconds, const ZoneRule& zoneAt);

private:
    std::optional<int64_t> utcSeconds_;
    int64_t zoneSeconds_ = 0;
    LocalSeconds repeatedFrom_ = 0, repeatedTo_ = -1;
};

// Decides when one event fires. It must be seen coming, within 29 seconds ahead, and fires up to 29 seconds late; what
// was missed by a restart or a clock that was set is not caught up. Across summer time it fires once: at the jump when
// its time is skipped, the first time when it comes twice. So it does when the clock is put back by some seconds.
class CWeeklyTrigger {
public:
    // The time for which it fires now. Without a weekly time the event is off.
    std::optional<LocalSeconds> Evaluate(const std::optional<WeeklyTime>& time, const CWallClock::Reading& clock);

private:
    std::optional<LocalSeconds> armedFor_, firedFor_;
};

}  // namespace nfgpio
