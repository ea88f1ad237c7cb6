#pragma once

#include <concepts>
#include <string>

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "platform/graphics/Geometry.h"

// Variables that are kept in files of ProfileFile.h. One list of calls serves for loading and for saving, and a key
// that is missing leaves its variable as it is. False means that the file could not be written.

enum class IniMode { Read = 0, Write = 1 };

// The section is taken as it is given.
template <std::integral Integer>
bool ExchangeIniInt(IniMode mode, const char* section, const char* key, Integer& value, const std::string& file) {
    if (mode == IniMode::Write) return WritePrivateProfileInt(section, key, static_cast<int>(value), file);
    value = static_cast<Integer>(ReadProfileInt(file, section, key, static_cast<int>(value)));
    return true;
}

// The section is named as in SettingsFile.h. A minimised window's place is not written. Reading takes the corner, and
// the far edges only with `derive`: those that are missing then follow the corner, so that the size stays.
bool ExchangeWindowRectInFile(const std::string& file, platform::Rect& rect, const char* section, IniMode mode,
                              bool derive);
