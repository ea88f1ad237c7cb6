#include "aoip/messages/ProtocolText.h"

#include <algorithm>
#include <climits>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

Tokens SplitTokens(std::string_view text, bool unquote) {
    return SplitString(text, ' ', {.unquote = unquote, .keepEmpty = true});
}

std::optional<Attribute> SplitAttribute(std::string_view token) {
    const Tokens pieces = SplitString(token, ':', {.unquote = true, .keepEmpty = true});
    if (pieces.size() != 2) return std::nullopt;
    return Attribute{ToUpperString(pieces[0]), pieces[1]};
}

std::optional<std::string> FindValue(std::string_view line, std::string_view key) {
    const Tokens tokens = SplitString(line, ' ');
    for (size_t i = 0; i < tokens.size(); ++i) {
        const std::string_view token = tokens[i];
        const size_t keyEnd = token.find_first_of(":=");
        if (!EqualNoCase(token.substr(0, keyEnd), key)) continue;
        if (keyEnd != token.npos) return Unquote(token.substr(keyEnd + 1));
        return i + 1 < tokens.size() ? Unquote(tokens[i + 1]) : "";
    }
    return std::nullopt;
}

int FindNumber(std::string_view line, std::string_view key, int whenMissing) {
    const std::optional<std::string> value = FindValue(line, key);
    return value ? ReadInteger(*value) : whenMissing;
}

std::optional<uint32_t> FindInterfaceAddress(std::string_view line) {
    if (line.starts_with("IP hostname ")) return std::nullopt;  // the rest is free text
    for (const char* const key : {"ADDR", "address", "NIC_IPADDR"}) {
        if (const std::optional<std::string> value = FindValue(line, key)) return ParseIpAddressMask(*value);
    }
    return std::nullopt;
}

int ReadInteger(std::string_view text) {
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    int64_t number = 0;
    for (size_t i = 0; i < text.size() && IsDigit(text[i]); ++i)
        number = std::min<int64_t>(10 * number + text[i] - '0', INT_MAX);
    return static_cast<int>(isNegative ? -number : number);
}

std::string WithoutControls(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return static_cast<uint8_t>(c) < ' ' || c == '\x7F'; }, ' ');
    return text;
}

std::string Quotable(std::string text) {
    std::ranges::replace(text, '"', kAcuteAccent);
    return WithoutControls(std::move(text));
}

std::optional<std::string> CLineBuffer::TakeLine() {
    const size_t end = pending_.find_first_of(lineEnds_);
    if (end > longestLine_) return std::nullopt;
    std::string line = pending_.substr(0, end);
    pending_.erase(0, end + 1);
    return line;
}

bool CLineBuffer::IsOverlong() const {
    return std::min(pending_.find_first_of(lineEnds_), pending_.size()) > longestLine_;
}

}  // namespace aoip
