#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The character set of RDS texts (IEC 62106) against Windows-1252, one byte for one byte. What has no place in the
// other set becomes a blank, or the nearest plain character.
uint8_t RdsLatinToRds(uint8_t character);
uint8_t RdsRdsToLatin(uint8_t code);

// The same for whole texts. Their letters from beyond Windows-1252 are sent too, some without their accent.
std::string TextToRds(std::string_view text);
std::string RdsTextToLatin(std::string_view text);

// What station automation sends: UTF-8 or, when it is not valid as such, RDS codes already.
std::string AutomationTextToRds(std::string_view text);
