#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The first bytes of a text file that a text from outside names, such as a now-playing text; without a UTF-8 mark. Only
// regular files count, so nobody waits for a pipe; and none of the program's own, which hold its settings and
// passwords: of the home folder only the drives are open, also by way of links.
std::optional<std::string> ReadForeignFile(std::string_view path, size_t maxBytes);

}  // namespace platform
