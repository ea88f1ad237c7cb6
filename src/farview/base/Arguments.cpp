#include "farview/base/Arguments.h"

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace farview {
namespace {

std::string_view NameOf(std::string_view argument) {
    return argument.substr(0, argument.find('='));
}

std::string ValueOf(std::string_view argument) {
    return std::string(argument.substr(std::min(NameOf(argument).size() + 1, argument.size())));
}

bool IsBareLink(std::string_view argument) {
    return NameOf(argument).find(':') != std::string_view::npos;
}

}  // namespace

Arguments ReadArguments(const std::vector<std::string>& arguments) {
    Arguments read;
    std::vector<std::string> options;
    for (const std::string& argument : arguments) {
        if (IsBareLink(argument)) {
            read.url = argument;
        } else if (EqualNoCase(NameOf(argument), "url")) {
            read.url = StripQuotes(ValueOf(argument));
        } else if (EqualNoCase(NameOf(argument), "password")) {
            read.password = ValueOf(argument);
        } else {
            options.push_back(argument);
        }
        if (read.url) break;
    }
    read.options = JoinCommandLine(options);
    return read;
}

std::optional<size_t> FindSecret(std::string_view argument) {
    const std::string_view name = NameOf(argument);
    if (EqualNoCase(name, "password")) return name.size() + 1;
    const bool isLink = IsBareLink(argument) || EqualNoCase(name, "url");
    if (!isLink || argument.find('@') == std::string_view::npos) return std::nullopt;
    const size_t schemeEnd = argument.find("://");
    return schemeEnd < argument.find('@') ? schemeEnd + 3 : 0;
}

}  // namespace farview
