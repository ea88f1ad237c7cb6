#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The first bytes of a text file that a text from outside names, such as a now-playing text; without a UTF-8 mark. Only
// regular files count, so nobody waits for a pipe; and only those on the drives of the home folder ("d:\now.txt"),
// wherever links inside them may lead. An operator opens another folder by making a drive a link to it.
std::optional<std::string> ReadForeignFile(std::string_view path, size_t maxBytes);

}  // namespace platform
