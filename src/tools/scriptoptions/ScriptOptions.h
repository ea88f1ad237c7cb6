#pragma once

#include <string>

namespace scriptoptions {

// This program's arguments as one text for HasOption and its kin, for programs that show what a script gives them.
// That text has no way to hold a quotation mark inside a value: the words behind it would count as options, "close"
// and "wait" among them. So each one becomes an apostrophe.
std::string GetScriptOptions();

}  // namespace scriptoptions
