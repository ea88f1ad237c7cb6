#pragma once

#include <optional>
#include <string_view>

// What an operator or a script types into a parameter. Files are read more leniently.

// A text that begins with a number, such as "-8.5 dB".
struct NfLeadingNumber {
    double number = 0;
    std::string_view unit;  // whatever follows, without blanks around it
};
std::optional<NfLeadingNumber> FindLeadingNumber(std::string_view text);
bool IsPlainNumber(std::string_view text);  // nothing follows

// How far a typed value is from a shown one, in the unit that is shown; infinite when it has another unit. A part of
// the unit will do ("-12 dB" for "-12.0 dBFS"), but of "22:00" and "2.0:1" all numbers must be the same.
double DistanceFromShown(std::string_view typed, std::string_view shown);

// For text parameters that hold a number (CNfParameterTraits::isValidText). Empty is valid, and means none.
bool IsPortText(std::string_view text);
bool IsHexWordText(std::string_view text);  // at most four digits
