#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "newframeworklib/choices/NfMultistring.h"

class CNfParameter;

// Choices and texts of RDS parameters.

// RdsPtyNames or RbdsPtyNames as the choices of the parameter, with their short forms.
void FillPtyItems(CNfParameter& parameter, const std::array<std::string_view, 32>& names);

// As operators type codes: blanks, a sign and "0x" may stand before the digits, anything behind them.
int RdsNumberOf(const std::string& text, int base);
inline int RdsCodeOf(const std::string& text) {
    return RdsNumberOf(text, 16);
}
int RdsCodeOrNone(const std::string& text);  // -1 for a blank text

// RDS code of an alternative frequency: MHz in the FM band, kHz on long and medium wave. 0 for others.
int AfCodeFromFrequency(double frequency);

// "Off" and the FM frequencies, by their codes.
std::vector<CNfParameterMultistringItem> BuildAfItems();
