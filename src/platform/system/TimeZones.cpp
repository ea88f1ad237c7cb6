#include "platform/system/TimeZones.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <optional>
#include <set>
#include <sstream>

#include <time.h>
#include <unistd.h>

#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr char kZoneFolder[] = "/usr/share/zoneinfo/";

std::string ReadText(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Reads "CET-1" or "<+0545>-5:45" from the front of a POSIX rule, which counts westwards.
std::optional<int> TakeOffsetMinutes(std::string& rule) {
    const size_t nameEnd = rule.starts_with('<') ? rule.find('>') + 1 : rule.find_first_of("+-0123456789,");
    rule.erase(0, nameEnd);
    int hours = 0, minutes = 0;
    if (std::sscanf(rule.c_str(), "%3d:%2d", &hours, &minutes) < 1) return std::nullopt;
    const int west = hours * 60 + (rule.starts_with('-') ? -minutes : minutes);
    rule.erase(0, rule.find_first_not_of("+-0123456789:"));
    return -west;
}

// The last line of a zone file is its rule for the future. Ireland's names the summer first.
std::optional<int> ReadStandardOffset(const std::string& path) {
    std::string rule = ReadText(path);
    if (!rule.starts_with("TZif") || !rule.ends_with('\n')) return std::nullopt;
    rule.pop_back();
    rule.erase(0, rule.rfind('\n') + 1);
    const std::optional<int> first = TakeOffsetMinutes(rule);
    return first ? std::optional(std::min(*first, TakeOffsetMinutes(rule).value_or(INT_MAX))) : std::nullopt;
}

}  // namespace

std::vector<TimeZone> ListTimeZones(const std::string& root) {
    std::set<std::string> names = {"UTC", GetTimeZoneName(root)};
    std::istringstream table(ReadText(root + kZoneFolder + "zone.tab"));
    for (std::string line; std::getline(table, line);) {
        std::string country, position, name;
        if (!line.starts_with('#') && std::istringstream(line) >> country >> position >> name) names.insert(name);
    }
    std::vector<TimeZone> zones;
    for (const std::string& name : names) {
        if (const auto offset = ReadStandardOffset(root + kZoneFolder + name)) zones.push_back({name, *offset});
    }
    return zones;
}

std::string GetTimeZoneName(const std::string& root) {
    constexpr std::string_view kBeforeName = "zoneinfo/";
    char buffer[PATH_MAX];
    const ssize_t length = readlink((root + "/etc/localtime").c_str(), buffer, sizeof buffer);
    const std::string target(buffer, static_cast<size_t>(std::max<ssize_t>(length, 0)));
    const size_t at = target.find(kBeforeName);
    const std::string name = at == std::string::npos ? "UTC" : target.substr(at + kBeforeName.size());
    return name == "Etc/UTC" ? "UTC" : name;
}

int64_t GetTimeZoneOffsetAt(int64_t fileTime) {
    const time_t moment = (fileTime - kUnixEpochAsFileTime) / kFileTimePerSecond;
    tm local = {};
    tzset();
    return localtime_r(&moment, &local) ? local.tm_gmtoff * kFileTimePerSecond : 0;
}

bool IsHardwareClockLocal(const std::string& root) {
    return ReadText(root + "/etc/adjtime").find("\nLOCAL") != std::string::npos;
}

}  // namespace platform
