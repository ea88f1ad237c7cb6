#include "platform/net/OwnNames.h"

#include <algorithm>
#include <iterator>
#include <sstream>

#include "platform/files/File.h"

namespace platform {
namespace {

std::string InLowerCase(std::string text) {
    std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + ('a' - 'A') : c; });
    return text;
}

// The words of each line, without comments.
std::vector<std::vector<std::string>> ReadLines(const std::string& text) {
    std::vector<std::vector<std::string>> lines;
    std::istringstream input(InLowerCase(text));
    for (std::string line; std::getline(input, line);) {
        std::istringstream words(line.substr(0, line.find_first_of("#;")));
        lines.emplace_back(std::istream_iterator<std::string>(words), std::istream_iterator<std::string>());
        if (lines.back().empty()) lines.pop_back();
    }
    return lines;
}

}  // namespace

std::vector<std::string> ListOwnNames(std::string_view hostName) {
    return ListOwnNames(hostName, ReadWholeFile("/etc/hosts").value_or(""),
                        ReadWholeFile("/etc/resolv.conf").value_or(""));
}

std::vector<std::string> ListOwnNames(std::string_view hostName, const std::string& hostsText,
                                      const std::string& resolverText) {
    const std::string given = InLowerCase(std::string(hostName));
    const std::string shortName = given.substr(0, given.find('.'));
    std::vector<std::string> names = {given, shortName, shortName + ".local"};
    for (const auto& words : ReadLines(hostsText)) {  // an address and its names
        const bool isOurs =
            std::ranges::any_of(words, [&](const auto& word) { return word == shortName || word == given; });
        if (isOurs) names.insert(names.end(), words.begin() + 1, words.end());
    }
    for (const auto& words : ReadLines(resolverText)) {
        if (words[0] != "search" && words[0] != "domain") continue;
        for (size_t i = 1; i < words.size(); ++i) {
            names.push_back(shortName + "." + words[i].substr(0, words[i].find_last_not_of('.') + 1));
        }
    }
    return names;
}

}  // namespace platform
