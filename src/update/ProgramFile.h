#pragma once

#include <optional>
#include <string>
#include <string_view>

// A developer's short cut beside the packages: a signed build of the engine takes the place of the installed one.
namespace update {

struct Refusal {
    std::string text;
    int httpStatus = 400;
};

// Whether the new file is a build of the same product for the same kind of machine. Runs nothing.
std::optional<Refusal> CompareProgramFiles(const std::string& newPath, const std::string& presentPath);

// Keeps ten numbered copies of the old ones. A whole program stands under the name at every moment.
[[nodiscard]] bool ReplaceProgramFile(const std::string& path, std::string_view content);

}  // namespace update
