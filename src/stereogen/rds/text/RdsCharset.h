#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The character set of RDS texts (IEC 62106) against Windows-1252, one byte for one byte. What has no place in the
// other set becomes a blank, or the nearest plain character.
uint8_t RdsLatinToRds(uint8_t character);
uint8_t RdsRdsToLatin(uint8_t code);

// UTF-8 or, when it is not valid as such, Windows-1252.
std::string Utf8TextToRds(std::string_view text);
std::string RdsTextToLatin(std::string_view text);

// The same text for a setting that becomes an RDS text later. Letters that only RDS knows stay, written as in the names
// of files; those that neither knows become "?", so that no title outgrows its setting.
std::string Utf8TextForSetting(std::string_view text);

// What station automation sends: UTF-8 or, when it is not valid as such, RDS codes already.
std::string AutomationTextToRds(std::string_view text);
