#pragma once

#include <string>
#include <string_view>

namespace platform {

// The path of the file itself, with all links followed; the given one when there is none.
std::string FollowLinks(std::string_view path);

}  // namespace platform
