#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The time zones that the system knows. "root" is the root folder of the system's files: empty for the real one.
namespace platform {

struct TimeZone {
    std::string name;               // "Europe/Berlin", "UTC"
    int standardOffsetMinutes = 0;  // east of Greenwich, in winter
};

// One for each region with rules of its own, UTC, and the present one under whatever name it has. In no order.
std::vector<TimeZone> ListTimeZones(const std::string& root);

std::string GetTimeZoneName(const std::string& root);  // of the present one

// What the present zone's rules add to UTC at this moment, be it past or to come. Both in 100 ns units, since 1601.
int64_t GetTimeZoneOffsetAt(int64_t fileTime);

// The clock that runs while the computer is off keeps local time, not UTC.
bool IsHardwareClockLocal(const std::string& root);

}  // namespace platform
