#pragma once

#include <string>

class CNfParameterList;

// The settings of a core as one short line of text, for example to keep those of the levels that are not in use.
class CNfAdjLevels {
public:
    virtual ~CNfAdjLevels() = default;

    static std::string ListToText(const CNfParameterList& list);             // "id=value,id=value"
    static std::string Encode(const std::string& text);                      // compressed, letters and digits only
    static std::string Decode(const std::string& text);                      // empty when it is damaged
    static bool ApplyText(const std::string& text, CNfParameterList& list);  // all or nothing; skips unknown ids

    // --- Idle: no program switches these on ---
    static void CopyValues(const CNfParameterList& from, CNfParameterList& to);  // by short id
};
