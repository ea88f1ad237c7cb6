#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "nfcommonlib/system/settings/IniExchange.h"

// Idle; system/settings/IniExchange.h is what runs.

bool ExchangeIniString(IniMode mode, const char* section, const char* key, std::string& value, const std::string& file);

// The key exists afterwards, for the operator to find and change.
int ReadIniFileIntAndWrite(const char* section, const char* key, int& value, const std::string& file);

// In the program's own settings file.
bool ExchangeWindowRect(platform::Rect& rect, const char* section, IniMode mode, bool derive);

// A whole section at once:
//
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
