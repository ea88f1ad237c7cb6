#pragma once

#include <string>
#include <string_view>

// "http://***@host/path" in place of user name and password, for whatever others may read. A list has blanks between
// its addresses.
std::string MaskLogins(std::string_view addresses);
