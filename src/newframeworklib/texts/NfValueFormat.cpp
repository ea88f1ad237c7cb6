#include "newframeworklib/texts/NfValueFormat.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/Format.h"

namespace {

constexpr int kMaxWidth = 20;
constexpr double kSmallest = 1e-6;  // what is smaller reads as 0

size_t SkipNumber(std::string_view text, size_t at, bool& fits) {
    int number = 0;
    for (; at < text.size() && text[at] >= '0' && text[at] <= '9'; ++at)
        number = std::min(number * 10 + text[at] - '0', 999);
    fits = fits && number <= kMaxWidth;
    return at;
}

size_t SkipLengthCode(std::string_view text, size_t at) {
    for (const std::string_view code : {"I64", "I32", "ll", "l", "h", "I"}) {
        if (text.substr(at).starts_with(code)) return at + code.size();
    }
    return at;
}

}  // namespace

std::optional<NfPlaceholder> FindPlaceholder(std::string_view title) {
    for (size_t begin = title.find('%'); begin != std::string_view::npos; begin = title.find('%', begin + 1)) {
        size_t at = begin + 1;
        if (at < title.size() && title[at] == '%') {
            ++begin;
            continue;
        }
        while (at < title.size() && (title[at] == '+' || title[at] == '0')) ++at;
        bool fits = true;
        at = SkipNumber(title, at, fits);
        if (at < title.size() && title[at] == '.') at = SkipNumber(title, at + 1, fits);
        at = SkipLengthCode(title, at);
        if (fits && at < title.size() && std::strchr("fids", title[at])) {
            return NfPlaceholder{begin, at + 1, title[at], at == begin + 1};
        }
    }
    return std::nullopt;
}

std::string WithoutEscapes(std::string_view title) {
    std::string out(title);
    SearchReplace(out, "%%", "%");
    return out;
}

std::string ShortNumber(double value, int decimals) {
    if (decimals > 0) return platform::FormatText("%.*f", std::min(decimals, kMaxWidth), value);
    const double size = std::abs(value);
    const int digitsBefore = size > kSmallest ? static_cast<int>(std::floor(std::log10(size))) + 1 : 0;
    std::string text = platform::FormatText("%.*f", std::max(3 - digitsBefore, 0), value);
    if (text.find('.') != std::string::npos) TrimRight(text, "0");
    TrimRight(text, ".");
    return text;
}
