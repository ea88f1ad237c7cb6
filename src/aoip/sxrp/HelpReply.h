#pragma once

#include <string>
#include <string_view>

namespace aoip {

// What the routing protocol answers to HELP with these arguments.
std::string HelpReply(std::string_view arguments);

}  // namespace aoip
