#include "stereogen/rds/text/RdsCharset.h"

#include <algorithm>
#include <optional>

#include "platform/text/TextCodec.h"

namespace {

constexpr uint8_t kUpperHalf = 0x80;
constexpr char32_t kFirstAccent = 0x0300, kLastAccent = 0x036F;  // those that follow their letter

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

// Letters by their accent, which some systems write as a character of its own behind the plain letter. That one stands
// for a letter which the other side lacks. The last row has no such accents.
struct Accent {
    char32_t mark;
    std::u32string_view letters, plain;
};
constexpr Accent kAccents[] = {
    {U'\u0300', U"ÀÈÌÒÙàèìòù", U"AEIOUaeiou"},
    {U'\u0301', U"ÁÉÍÓÚÝáéíóúýĆćĹĺŃńŔŕŚśŹź", U"AEIOUYaeiouyCcLlNnRrSsZz"},
    {U'\u0302', U"ÂÊÎÔÛâêîôûĈĉĜĝĤĥĴĵŜŝŴŵŶŷ", U"AEIOUaeiouCcGgHhJjSsWwYy"},
    {U'\u0303', U"ÃÑÕãñõĨĩŨũ", U"ANOanoIiUu"},
    {U'\u0304', U"ĀāĒēĪīŌōŪū", U"AaEeIiOoUu"},
    {U'\u0306', U"ĂăĞğŬŭ", U"AaGgUu"},
    {U'\u0307', U"ĊċĖėĠġİŻż", U"CcEeGgIZz"},
    {U'\u0308', U"ÄËÏÖÜäëïöüŸÿ", U"AEIOUaeiouYy"},
    {U'\u030A', U"ÅåŮů", U"AaUu"},
    {U'\u030B', U"ŐőŰű", U"OoUu"},
    {U'\u030C', U"ČčĎďĚěĽľŇňŘřŠšŤťŽž", U"CcDdEeLlNnRrSsTtZz"},
    {U'\u0326', U"ȘșȚț", U"ŞşTt"},
    {U'\u0327', U"ÇçĢģĶķĻļŅņŖŗŞşŢţ", U"CcGgKkLlNnRrSsTt"},
    {U'\u0328', U"ĄąĘęĮįŲų", U"AaEeIiUu"},
    {0, U"ĐđĦħıĲĳĿŀŁłŊŋŦŧαπ", U"ÐdHhiIiLlLlNnTtap"},
};
static_assert(std::ranges::all_of(kAccents, [](const Accent& a) { return a.letters.size() == a.plain.size(); }));

// Signs that are sent as plain ones: a receiver may lack the better code, or there is none.
constexpr std::u32string_view kSigns = U"¤`´‘’‚“”„‐–—…€", kPlainSigns = U"$'''''\"\"\"---.E";

static_assert(kCharacters.size() == 128 && kSigns.size() == kPlainSigns.size());

// These two give 0 when there is none.
char32_t PlainFormOf(char32_t letter) {
    for (const Accent& accent : kAccents) {
        if (const size_t place = accent.letters.find(letter); place != kCharacters.npos) return accent.plain[place];
    }
    return 0;
}

char32_t Accented(char32_t plain, char32_t mark) {
    const Accent* const accent = std::ranges::find(kAccents, mark, &Accent::mark);
    const size_t place = accent == std::end(kAccents) ? kCharacters.npos : accent->plain.find(plain);
    return place == kCharacters.npos ? 0 : accent->letters[place];
}

std::optional<uint8_t> FindCode(char32_t character) {
    if (const size_t sign = kSigns.find(character); sign != kSigns.npos) return static_cast<uint8_t>(kPlainSigns[sign]);
    if (character < 0x7F && character != '$') return static_cast<uint8_t>(character);
    const size_t place = kCharacters.find(character);
    if (place != kCharacters.npos) return static_cast<uint8_t>(kUpperHalf + place);
    const char32_t plain = PlainFormOf(character);
    return plain ? FindCode(plain) : std::nullopt;
}

}  // namespace

uint8_t RdsLatinToRds(uint8_t character) {
    return FindCode(platform::UnicodeOfTextByte(character)).value_or(' ');
}

uint8_t RdsRdsToLatin(uint8_t code) {
    if (code == '$') return 0xA4;
    if (code == '`' || code == 0x7F) return ' ';
    if (code < kUpperHalf) return code;
    const char32_t character = kCharacters[code - kUpperHalf];
    const char shown = platform::TextFromUtf16(std::u16string(1, static_cast<char16_t>(character))).front();
    if (shown != '?') return static_cast<uint8_t>(shown);
    const char32_t plain = PlainFormOf(character);
    return plain ? static_cast<uint8_t>(plain) : ' ';
}

std::string TextToRds(std::string_view text) {
    std::string out;
    char32_t before = 0;
    for (size_t position = 0; position < text.size();) {
        const size_t start = position;
        const char32_t character = platform::NextCharacter(text, position);
        if (character >= kFirstAccent && character <= kLastAccent) {
            const char32_t letter = Accented(before, character);
            if (letter) out.back() = static_cast<char>(FindCode(letter).value_or('?'));
            continue;
        }
        const bool isLatin = position == start + 1;
        out += static_cast<char>(FindCode(character).value_or(isLatin ? ' ' : '?'));
        before = character;
    }
    return out;
}

std::string RdsTextToLatin(std::string_view text) {
    std::string converted(text);
    std::ranges::transform(text, converted.begin(), [](char c) { return RdsRdsToLatin(static_cast<uint8_t>(c)); });
    return converted;
}

std::string AutomationTextToRds(std::string_view text) {
    return platform::IsValidUtf8(text) ? TextToRds(platform::TextFromName(text)) : std::string(text);
}
