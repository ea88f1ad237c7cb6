#include "stereogen/rds/text/RdsCharset.h"

#include <algorithm>
#include <optional>

#include "platform/text/TextCodec.h"

namespace {

constexpr uint8_t kUpperHalf = 0x80;

// The codes of the upper half. Those below are ASCII, with another sign in place of the dollar.
constexpr std::u32string_view kCharacters =
    U"áàéèíìóòúùÑÇŞß¡Ĳ"   // 80
    U"âäêëîïôöûüñçşğıĳ"   // 90
    U"ªα©‰Ğěňőπ€£$←↑→↓"   // a0
    U"º¹²³±İńűµ¿÷°¼½¾§"   // b0
    U"ÁÀÉÈÍÌÓÒÚÙŘČŠŽÐĿ"   // c0
    U"ÂÄÊËÎÏÔÖÛÜřčšžđŀ"   // d0
    U"ÃÅÆŒŷÝÕØÞŊŔĆŚŹŦð"   // e0
    U"ãåæœŵýõøþŋŕćśźŧ ";  // f0

// How those without a place in Windows-1252 are shown. A dot stands for all others.
constexpr std::string_view kPlainForms =
    "............S..I"
    "............sgii"
    ".a..Genop...    "
    ".....Inu........"
    "..........RC...L"
    "..........rc..dl"
    "....y....NRCSZT."
    "....w....nrcszt ";

// Signs that are sent as plain ones: a receiver may lack the better code, or there is none.
constexpr std::u32string_view kSigns = U"¤`´‘’‚“”„–—€", kPlainSigns = U"$'''''\"\"\"--E";

static_assert(kCharacters.size() == 128 && kPlainForms.size() == 128 && kSigns.size() == kPlainSigns.size());

std::optional<uint8_t> FindCode(char32_t character) {
    if (const size_t sign = kSigns.find(character); sign != kSigns.npos) return static_cast<uint8_t>(kPlainSigns[sign]);
    if (character < 0x7F && character != '$') return static_cast<uint8_t>(character);
    const size_t place = kCharacters.find(character);
    return place == kCharacters.npos ? std::nullopt : std::optional(static_cast<uint8_t>(kUpperHalf + place));
}

std::string LatinTextToRds(std::string text) {
    std::ranges::transform(text, text.begin(), [](char c) { return RdsLatinToRds(static_cast<uint8_t>(c)); });
    return text;
}

std::string UnicodeTextToRds(std::string_view utf8) {
    std::string converted = LatinTextToRds(platform::TextFromUtf8(utf8));  // with a byte for each character
    const std::u32string characters = platform::Utf32FromUtf8(utf8);
    for (size_t i = 0; i < converted.size(); ++i) {
        if (const auto code = FindCode(characters[i])) converted[i] = static_cast<char>(*code);
    }
    return converted;
}

}  // namespace

uint8_t RdsLatinToRds(uint8_t character) {
    return FindCode(platform::UnicodeOfTextByte(character)).value_or(' ');
}

uint8_t RdsRdsToLatin(uint8_t code) {
    if (code == '$') return 0xA4;
    if (code == '`' || code == 0x7F) return ' ';
    if (code < kUpperHalf) return code;
    const size_t place = code - kUpperHalf;
    if (kPlainForms[place] != '.') return static_cast<uint8_t>(kPlainForms[place]);
    return static_cast<uint8_t>(
        platform::TextFromUtf16(std::u16string(1, static_cast<char16_t>(kCharacters[place]))).front());
}

std::string Utf8TextToRds(std::string_view text) {
    return UnicodeTextToRds(platform::IsValidUtf8(text) ? std::string(text) : platform::Utf8FromText(text));
}

std::string Utf8TextForSetting(std::string_view text) {
    if (!platform::IsValidUtf8(text)) return std::string(text);
    const std::string whole = platform::TextFromName(text);
    std::string out;
    for (size_t position = 0; position < whole.size();) {
        const size_t start = position;
        const char32_t character = platform::NextCharacter(whole, position);
        const bool isKept = position == start + 1 || FindCode(character);
        out += isKept ? whole.substr(start, position - start) : "?";
    }
    return out;
}

std::string RdsTextToLatin(std::string_view text) {
    std::string converted(text);
    std::ranges::transform(text, converted.begin(), [](char c) { return RdsRdsToLatin(static_cast<uint8_t>(c)); });
    return converted;
}

std::string AutomationTextToRds(std::string_view text) {
    return platform::IsValidUtf8(text) ? UnicodeTextToRds(text) : std::string(text);
}
