#include "newframeworklib/texts/TypedTexts.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>
#include <string>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

bool IsEmptyOrWord(std::string_view digits, int base) {
    uint16_t word = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), word, base);
    return digits.empty() || (error == std::errc() && end == digits.data() + digits.size());
}

}  // namespace

std::optional<NfLeadingNumber> FindLeadingNumber(std::string_view text) {
    static constexpr std::string_view kBlanks = " \t\r\n";
    const auto skipBlanks = [&text] { text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size())); };
    skipBlanks();
    if (text.starts_with('+')) text.remove_prefix(1);
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
    if (error != std::errc() || !std::isfinite(number)) return std::nullopt;  // "info" begins with a number, too
    text.remove_prefix(static_cast<size_t>(end - text.data()));
    skipBlanks();
    text.remove_suffix(text.size() - (text.find_last_not_of(kBlanks) + 1));
    return NfLeadingNumber{number, text};
}

bool IsPlainNumber(std::string_view text) {
    const std::optional<NfLeadingNumber> found = FindLeadingNumber(text);
    return found && found->unit.empty();
}

double DistanceFromShown(std::string_view typed, std::string_view shown) {
    constexpr double kNoMatch = std::numeric_limits<double>::infinity();
    if (EqualNoCase(typed, shown)) return 0;
    const std::optional<NfLeadingNumber> wanted = FindLeadingNumber(typed), present = FindLeadingNumber(shown);
    if (!wanted || !present) return kNoMatch;
    const double distance = std::abs(wanted->number - present->number);
    if (wanted->unit.find_first_of("0123456789") != std::string_view::npos) {
        return distance == 0 && EqualNoCase(wanted->unit, present->unit) ? 0 : kNoMatch;
    }
    const bool isSameUnit =
        present->unit.empty() || EqualNoCase(wanted->unit, present->unit.substr(0, wanted->unit.size()));
    return isSameUnit ? distance : kNoMatch;
}

bool IsPortText(std::string_view text) {
    return IsEmptyOrWord(TrimmedCopy(text), 10);
}

bool IsHexWordText(std::string_view text) {
    const std::string digits = ToLowerString(TrimmedCopy(text));
    return IsEmptyOrWord(std::string_view(digits).substr(digits.size() > 2 && digits.starts_with("0x") ? 2 : 0), 16);
}
