#include "nfcommonlib/text/TimeTexts.h"

#include <array>
#include <cstdlib>

#include "nfcommonlib/text/StringHelpers.h"

using platform::SystemTime;

namespace {

// Takes the number in front of the first of these separators off the text. Without one the text stays.
bool TakeNumber(std::string_view& text, std::string_view separators, int lowest, int highest, int& out) {
    for (const char separator : separators) {
        const size_t end = text.find(separator);
        if (end == std::string_view::npos) continue;
        out = std::atoi(std::string(text.substr(0, end)).c_str());
        text.remove_prefix(end + 1);
        return out >= lowest && out <= highest;
    }
    return false;
}

}  // namespace

int64_t GetFileTimeNow() {
    return platform::FileTimeNow();
}
int64_t GetLocalFileTimeNow() {
    return FileTimeToLocal(GetFileTimeNow());
}
int64_t FileTimeToLocal(int64_t fileTime) {
    return fileTime + platform::LocalOffsetFileTime();
}

std::string GetLocalTimeString() {
    std::array<char, 64> buffer;
    GetLocalTimeString(buffer.data(), buffer.size());
    return buffer.data();
}

void GetLocalTimeString(char* buffer, size_t size) {
    FormatSystemTime(buffer, size, platform::LocalTimeNow());
}

int FormatSystemTime(char* buffer, size_t size, const SystemTime& time) {
    return SafeSnprintf(buffer, size, "%04i-%02i-%02i %02i:%02i:%02i", time.year, time.month, time.day, time.hour,
                        time.minute, time.second);
}

int FormatSystemTimeMinutes(char* buffer, size_t size, const SystemTime& time) {
    return SafeSnprintf(buffer, size, "%04i-%02i-%02i %02i:%02i", time.year, time.month, time.day, time.hour,
                        time.minute);
}

int FormatSystemTimeCompact(char* buffer, size_t size, const SystemTime& time) {
    return SafeSnprintf(buffer, size, "%04i-%02i-%02i_%02i%02i%02i", time.year, time.month, time.day, time.hour,
                        time.minute, time.second);
}

std::string FormatSystemTimeMs(const SystemTime& time) {
    return FormatString("%04i-%02i-%02i %02i:%02i:%02i.%03i", time.year, time.month, time.day, time.hour, time.minute,
                        time.second, time.milliseconds);
}

std::string FormatFileTime(int64_t fileTime) {
    return CutAtChar(FormatSystemTimeMs(platform::FileTimeToSystemTime(fileTime)), '.');
}

std::string FormatDuration(int64_t duration) {
    struct Unit {
        int64_t seconds;
        char sign;
    };
    constexpr std::array<Unit, 5> kUnits = {{{365 * 86400, 'y'}, {86400, 'd'}, {3600, 'h'}, {60, 'm'}, {1, 's'}}};
    if (duration <= 0) return "-";
    const int64_t seconds = duration / 10'000'000;
    for (const Unit& unit : kUnits) {
        if (seconds >= unit.seconds) return std::to_string(seconds / unit.seconds) + unit.sign;
    }
    return "0s";
}

bool ParseDateTime(std::string_view text, SystemTime& out) {
    out.dayOfWeek = 0;
    out.milliseconds = 0;
    const bool isRead = TakeNumber(text, "-", 1950, 4000, out.year) && TakeNumber(text, "-", 1, 12, out.month) &&
                        TakeNumber(text, " ", 1, 31, out.day) && TakeNumber(text, ":", 0, 24, out.hour) &&
                        TakeNumber(text, ":.", 0, 59, out.minute);
    if (!isRead) return false;
    out.second = std::atoi(std::string(text).c_str());
    return out.second >= 0 && out.second <= 59;
}

int64_t ParseDateTimeToFileTime(std::string_view text) {
    SystemTime time;
    return ParseDateTime(text, time) && time.hour < 24 ? platform::SystemTimeToFileTime(time) : 0;
}
