#include "newframeworklib/texts/NfTitle.h"

#include <string_view>

CNfTitle& CNfTitle::operator=(const CStringAbbr& text) {
    first = text;
    second.Clear();
    return *this;
}

void CNfTitle::Clear() {
    first.Clear();
    second.Clear();
}

bool CNfTitle::operator==(const CNfTitle& other) const {
    return SameText(first, other.first) && SameText(second, other.second);
}

bool SameText(const CStringAbbr& a, const CStringAbbr& b) {
    return a == b && a.Identifier == b.Identifier;
}

CStringAbbr MakeTitle(const char* variants, const char* identifier, int value) {
    CStringAbbr title;
    std::string_view rest = variants ? variants : "";
    while (!rest.empty()) {
        const size_t end = rest.find('|');
        title.Add(std::string(rest.substr(0, end)));
        rest = end == std::string_view::npos ? "" : rest.substr(end + 1);
    }
    title.Identifier = identifier ? identifier : "";
    title.Value1 = value;
    return title;
}
