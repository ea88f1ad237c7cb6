#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "platform/graphics/Geometry.h"

// Variables that are kept in files of ProfileFile.h. One list of calls serves for loading and for saving, and a key
// that is missing leaves its variable as it is. False means that the file could not be written.

enum class IniMode { Read = 0, Write = 1 };

// --- Single keys; the section is taken as it is given ----------------------------------------------------------------

template <std::integral Integer>
bool ExchangeIniInt(IniMode mode, const char* section, const char* key, Integer& value, const std::string& file) {
    if (mode == IniMode::Write) return WritePrivateProfileInt(section, key, static_cast<int>(value), file);
    value = static_cast<Integer>(ReadProfileInt(file, section, key, static_cast<int>(value)));
    return true;
}
bool ExchangeIniString(IniMode mode, const char* section, const char* key, std::string& value, const std::string& file);

// The key exists afterwards, for the operator to find and change.
int ReadIniFileIntAndWrite(const char* section, const char* key, int& value, const std::string& file);

// --- Window rectangles; sections are named as in SettingsFile.h ------------------------------------------------------

// A minimised window's is not written. Reading takes the corner, and the far edges only with `derive`: those that are
// missing then follow the corner, so that the size stays.
bool ExchangeWindowRectInFile(const std::string& file, platform::Rect& rect, const char* section, IniMode mode,
                              bool derive);
bool ExchangeWindowRect(platform::Rect& rect, const char* section, IniMode mode, bool derive);

// --- A whole section at once -----------------------------------------------------------------------------------------

//     CBufferedINI ini(mode, file, "Recorder");
//     ini.Add("rate", &rate);
//     ini.Add("folder", &folder);
//     ini.Flush();
class CBufferedINI {
public:
    using Variable = std::variant<int32_t*, int16_t*, uint16_t*, int8_t*, uint8_t*, std::string*, float*, double*>;

    CBufferedINI(IniMode mode, std::string file, std::string section);

    void Add(std::string key, Variable variable);  // which must live until Flush
    bool Flush();                                  // reads or writes all that were added, and forgets them

    void ReadAll();
    bool WriteAll();  // other keys of the section disappear

private:
    struct Item {
        std::string key;
        Variable variable;
    };

    const IniMode mode_;
    const std::string file_, section_;
    std::vector<Item> items_;
};
