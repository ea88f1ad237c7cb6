#pragma once

#include <string_view>

namespace platform {

// Makes the file when it is missing, for its owner's eyes only. One that exists keeps its rights, also through
// WriteWholeFile.
[[nodiscard]] bool MakePrivateFile(std::string_view path);

}  // namespace platform
