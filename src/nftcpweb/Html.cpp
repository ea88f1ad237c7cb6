#include "nftcpweb/Html.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

namespace {

// Control characters and the bytes that Windows-1252 leaves free have no place in a page.
bool IsShowable(unsigned char c) {
    constexpr std::string_view kFree = "\x81\x8D\x8F\x90\x9D";
    return (c >= 0x20 && c != 0x7F && kFree.find(static_cast<char>(c)) == kFree.npos) || c == '\r' || c == '\n' ||
           c == '\t';
}

}  // namespace

std::string HtmlText(std::string_view text) {
    std::string out;
    out.reserve(text.size() + text.size() / 8);
    for (size_t position = 0; position < text.size();) {
        const char c = text[position];
        const size_t start = position;
        const char32_t character = platform::NextCharacter(text, position);
        if (position > start + 1) {  // a letter that the page's character set lacks
            const bool isCharacter = character < 0xD800 || character > 0xDFFF;
            out += isCharacter && character > 0x9F ? FormatString("&#%u;", static_cast<unsigned>(character)) : "?";
            continue;
        }
        switch (c) {
            case '<':
                out += "&#60;";
                break;
            case '>':
                out += "&#62;";
                break;
            case '&':
                out += "&amp;";
                break;
            case '"':
                out += "&#34;";
                break;
            case '\'':
                out += "&#39;";
                break;
            case '\xB5':
                out += "&micro;";
                break;
            default:
                out += IsShowable(static_cast<unsigned char>(c)) ? c : '?';
        }
    }
    return out;
}

std::string HtmlLinkTo(std::string_view address, std::string_view text) {
    return HtmlLink(HtmlText(address), HtmlText(text));
}

std::string HtmlLinkTo(std::string_view address) {
    return HtmlLinkTo(address, address);
}

std::string HtmlKeepAddress(std::string_view address) {
    return "<script>history.replaceState(null, \"\", \"" + std::string(address) + "\")</script>";
}

std::string UrlPath(std::string_view path) {
    std::string out;
    for (size_t start = 0; start <= path.size();) {
        const size_t end = std::min(path.find('/', start), path.size());
        out += UrlEncode(path.substr(start, end - start));
        if (end < path.size()) out += '/';
        start = end + 1;
    }
    return out;
}

std::string UrlName(std::string_view name) {
    return UrlEncode(platform::TextForOutside(name));
}
