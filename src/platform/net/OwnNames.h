#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The names by which others reach a machine with this host name, in lower case: the short one, and the full ones that
// its hosts file and the search domains of its resolver make of it. Asks no name server.
std::vector<std::string> ListOwnNames(std::string_view hostName);
std::vector<std::string> ListOwnNames(std::string_view hostName, const std::string& hostsText,
                                      const std::string& resolverText);

}  // namespace platform
