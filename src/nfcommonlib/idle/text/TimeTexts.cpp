#include "nfcommonlib/idle/text/TimeTexts.h"

#include <array>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"

using platform::SystemTime;

int FormatSystemTimeForFileName(char* buffer, size_t size, const SystemTime& time) {
    return SafeSnprintf(buffer, size, "%04i-%02i-%02i_%02i%02i", time.year, time.month, time.day, time.hour,
                        time.minute);
}

std::string FormatSystemTimeCentis(const SystemTime& time) {
    const std::string text = FormatSystemTimeMs(time);
    return text.substr(0, text.size() - 1);
}

std::string FormatSystemTimeTenths(const SystemTime& time) {
    const std::string text = FormatSystemTimeMs(time);
    return text.substr(0, text.size() - 2);
}

std::string FormatGmtDateNow() {
    constexpr std::array kDays = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    constexpr std::array kMonths = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    const SystemTime now = platform::UtcTimeNow();
    return FormatString("%s, %i %s %i %02i:%02i:%02i GMT", kDays[now.dayOfWeek], now.day, kMonths[now.month - 1],
                        now.year, now.hour, now.minute, now.second);
}

std::string FormatLocalClock() {
    const SystemTime now = platform::LocalTimeNow();
    return FormatString("%02i:%02i:%02i", now.hour, now.minute, now.second);
}

void UptimeClock::Reset() {
    lastTick_ = platform::TickCount();
    elapsedMs_ = 0;
}

std::string UptimeClock::Format() {
    const platform::TickMs now = platform::TickCount();
    elapsedMs_ += now - lastTick_;
    lastTick_ = now;
    const auto seconds = static_cast<int>(elapsedMs_ / 1000 % (365 * 86400));
    return FormatString("%id %02i:%02i:%02i", seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60);
}
