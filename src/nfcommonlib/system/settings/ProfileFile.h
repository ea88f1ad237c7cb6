#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Files of "[section]" and "key=value" lines, which all programs of the system and its operators read and write.
// Names are found in any case; of equal keys the first counts. Blanks around names and values do not count, nor does a
// pair of quotes around a value.
//
// A write changes only its own line and keeps all others byte for byte. It is whole or not at all, also when the
// machine loses power, and several processes may write different keys at the same time. A file that cannot be read is
// never written.

std::optional<std::string> ReadProfileText(std::string_view file, std::string_view section, std::string_view key);
std::string ReadProfileString(std::string_view file, std::string_view section, std::string_view key,
                              std::string_view defaultText);

// Decimal, or hexadecimal after "0x"; a text that is no number is 0, an empty one the default.
int ReadProfileInt(std::string_view file, std::string_view section, std::string_view key, int defaultValue);

// Null deletes the key. False leaves the file as it was; the system's number is in platform::LastError.
bool WriteProfileString(std::string_view file, std::string_view section, std::string_view key, const char* text);
bool WritePrivateProfileInt(const char* section, const char* key, int value, const std::string& file);

// --- Idle: no program switches these on ---

// Replaces all keys of a section.
using ProfileEntries = std::vector<std::pair<std::string, std::string>>;
bool WriteProfileSection(std::string_view file, std::string_view section, const ProfileEntries& entries);
