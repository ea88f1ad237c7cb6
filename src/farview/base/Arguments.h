#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace farview {

// What the program was started with. Password and link stay out of the option text: a quote in either would end its
// value there, and let the rest pass for options.
struct Arguments {
    std::string options;
    std::string password;
    std::optional<std::string> url;  // of the option "url", or an argument that is a link itself
};

// Without the program's own name. Nothing that follows a link counts, in case whoever passed it on has split it.
Arguments ReadArguments(const std::vector<std::string>& arguments);

// Where an argument's secret begins, so that it can be blotted out of the list of processes. None when it has none.
std::optional<size_t> FindSecret(std::string_view argument);

}  // namespace farview
