#include "newframeworklib/texts/TypedTexts.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <string>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

bool IsEmptyOrWord(std::string_view digits, int base) {
    uint16_t word = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), word, base);
    return digits.empty() || (error == std::errc() && end == digits.data() + digits.size());
}

}  // namespace

bool IsPlainNumber(std::string_view text) {
    const std::string trimmed = TrimmedCopy(text);
    const char* const last = trimmed.data() + trimmed.size();
    double number = 0;
    const auto [end, error] =
        std::from_chars(trimmed.data() + (trimmed.starts_with('+') ? 1 : 0), last, number, std::chars_format::fixed);
    const bool hasMoreDigits = std::string_view(end, last).find_first_of("0123456789") != std::string_view::npos;
    return error == std::errc() && std::isfinite(number) && !hasMoreDigits;
}

bool IsPortText(std::string_view text) {
    return IsEmptyOrWord(TrimmedCopy(text), 10);
}

bool IsHexWordText(std::string_view text) {
    const std::string digits = ToLowerString(TrimmedCopy(text));
    return IsEmptyOrWord(std::string_view(digits).substr(digits.size() > 2 && digits.starts_with("0x") ? 2 : 0), 16);
}
