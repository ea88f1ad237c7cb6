#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/threads/Clock.h"

// Times as logs, file names and web pages show them. 64-bit times are 100 ns units since 1601.

int64_t GetFileTimeNow();  // UTC
int64_t GetLocalFileTimeNow();
int64_t FileTimeToLocal(int64_t fileTime);

// Local time as "2024-03-05 07:08:09".
std::string GetLocalTimeString();
void GetLocalTimeString(char* buffer, size_t size);

// Into a buffer: the length, or -1 when the text was cut.
int FormatSystemTime(char* buffer, size_t size, const platform::SystemTime& time);         // 2024-03-05 07:08:09
int FormatSystemTimeMinutes(char* buffer, size_t size, const platform::SystemTime& time);  // 2024-03-05 07:08
int FormatSystemTimeCompact(char* buffer, size_t size, const platform::SystemTime& time);  // 2024-03-05_070809
std::string FormatSystemTimeMs(const platform::SystemTime& time);                          // 2024-03-05 07:08:09.010
std::string FormatFileTime(int64_t fileTime);  // 2024-03-05 07:08:09, in the time zone that it is given in

// In its largest whole unit: "42s", "5m", "3h", "12d", "2y"; "-" for 0.
std::string FormatDuration(int64_t duration);

// Reads what FormatSystemTime writes; a fraction of the second is ignored. Each field has its own range, the calendar
// is not asked.
[[nodiscard]] bool ParseDateTime(std::string_view text, platform::SystemTime& out);
int64_t ParseDateTimeToFileTime(std::string_view text);  // 0 when it is no time of the calendar
