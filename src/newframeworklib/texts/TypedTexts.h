#pragma once

#include <string_view>

// Checks of what an operator or a script types into a parameter. Files are read more leniently.

// "-8.5", also with a unit behind it; not "8,5" or "1e3", of which only the beginning would count.
bool IsPlainNumber(std::string_view text);

// For text parameters that hold a number (CNfParameterTraits::isValidText). Empty is valid, and means none.
bool IsPortText(std::string_view text);
bool IsHexWordText(std::string_view text);  // at most four digits
