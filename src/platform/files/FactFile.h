#pragma once

#include <string>
#include <string_view>

namespace platform {

// The first line of a file in which the system tells one thing, as those below /sys; empty when there is none.
std::string ReadFact(std::string_view path);

}  // namespace platform
