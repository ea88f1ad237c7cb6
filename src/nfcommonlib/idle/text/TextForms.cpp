#include "nfcommonlib/idle/text/TextForms.h"

#include <array>
#include <bitset>
#include <cstring>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

using CharTable = std::array<char, 256>;

constexpr unsigned char Byte(char c) {
    return static_cast<unsigned char>(c);
}

constexpr CharTable MakeFoldingTable() {
    constexpr std::string_view kFromA1 =
        "!cLoY|S\"ca<--R-o+23'uP.,1o>???\?"
        "AAAAAAACEEEEIIIIDNOOOOOxOUUUUYPs"
        "aaaaaaaceeeeiiiidnooooo/ouuuuypy";
    static_assert(kFromA1.size() == 256 - 0xA1);
    CharTable table{};
    for (int c = 0; c < 256; ++c) table[c] = c < 0x7F ? static_cast<char>(c) : c < 0xA1 ? ' ' : kFromA1[c - 0xA1];
    return table;
}

// The display has ASCII, a few letters and signs above it, and symbols below the blank.
constexpr CharTable MakeDisplayTable() {
    constexpr std::array<std::array<unsigned char, 2>, 24> kOwnGlyphs = {{
        {0x82, ','},  {0x84, '"'},  {0x8B, '<'},  {0x91, '\''}, {0x92, '\''}, {0x93, '"'},  {0x94, '"'},  {0x96, '-'},
        {0x97, '-'},  {0x9B, '>'},  {0x8A, 'S'},  {0x9A, 's'},  {0x8E, 'Z'},  {0x9E, 'z'},  {0x9F, 'Y'},  {0x95, 0x16},
        {0xAB, 0x14}, {0xBB, 0x15}, {0xB0, 0xDF}, {0xB5, 0xE4}, {0xE4, 0xE1}, {0xF1, 0xEE}, {0xF6, 0xEF}, {0xFC, 0xF5},
    }};
    CharTable table = MakeFoldingTable();
    for (const auto& [character, glyph] : kOwnGlyphs) table[character] = static_cast<char>(glyph);
    return table;
}

void Translate(std::string& text, const CharTable& table) {
    for (char& c : text) c = table[Byte(c)];
}

// Each capital lies this far below its small letter.
constexpr char16_t kCaseDistance = 0x20;

bool IsCapital(char16_t c) {
    return (c >= u'A' && c <= u'Z') || c == 0xC4 || c == 0xC5 || c == 0xD6 || c == 0xDC;
}
bool IsSmallLetter(char16_t c) {
    return IsCapital(static_cast<char16_t>(c - kCaseDistance));
}
bool ContinuesWord(char16_t c) {
    return IsCapital(c) || IsSmallLetter(c) || (c >= u'0' && c <= u'9') || c == u'\'' || c == u'`' || c == 0xB4;
}

std::string Doubled(std::string_view text, char character) {
    std::string out;
    for (const char c : text) out.append(c == character ? 2 : 1, c);
    return out;
}

}  // namespace

std::string DoubleAmpersands(std::string_view text) {
    return Doubled(text, '&');
}

std::string DoubleBackslashes(std::string_view text) {
    return Doubled(text, '\\');
}

void AppendSecondNul(char* text) {
    text[std::strlen(text) + 1] = '\0';
}

int BreakLineAtDash(std::string& text) {
    const size_t dash = text.find(" - ");
    if (dash == std::string::npos) return -1;
    text.replace(dash, 3, "  \n");
    return static_cast<int>(dash);
}

std::string KeepLastChars(std::string_view text, size_t count) {
    return std::string(text.substr(text.size() - std::min(count, text.size())));
}

std::u16string KeepLastCharsWide(std::u16string_view text, size_t count) {
    return std::u16string(text.substr(text.size() - std::min(count, text.size())));
}

bool IsAllChar(std::string_view text, char character) {
    return !text.empty() && text.find_first_not_of(character) == std::string_view::npos;
}

std::string Format64BitBinary(uint64_t value) {
    return std::bitset<64>(value).to_string();
}

std::string FormatByteSize(int64_t bytes, std::string_view prefix, std::string_view suffix) {
    constexpr int64_t kKilo = 1024, kMega = kKilo * kKilo, kGiga = kMega * kKilo;
    const std::string size = bytes < kKilo   ? std::to_string(bytes) + " Bytes"
                             : bytes < kMega ? std::to_string(bytes / kKilo) + " KB"
                             : bytes < kGiga ? std::to_string(bytes / kMega) + " MB"
                                             : FormatString("%.01f GB", static_cast<double>(bytes) / kGiga);
    return std::string(prefix).append(size).append(suffix);
}

std::string IntListToText(std::span<const int32_t> values) {
    std::string out;
    for (const int32_t value : values) out += (out.empty() ? "" : ",") + std::to_string(value);
    return out;
}

void TitleCaseWide(std::u16string& text) {
    bool isWordStart = true;
    for (char16_t& c : text) {
        if (isWordStart && IsSmallLetter(c)) c -= kCaseDistance;
        if (!isWordStart && IsCapital(c)) c += kCaseDistance;
        isWordStart = !ContinuesWord(c);
    }
}

size_t FoldToAscii(std::string& text) {
    static constexpr CharTable kTable = MakeFoldingTable();
    Translate(text, kTable);
    return text.size();
}

void ConvertToLcdCharset(std::string& text) {
    static constexpr CharTable kTable = MakeDisplayTable();
    Translate(text, kTable);
}

// Printable ASCII is turned by half its range, so that the result can be typed and stored like the text itself.
void ScrambleText(std::string& text) {
    constexpr int kRange = '~' - '!' + 1;
    for (char& c : text) {
        if (c >= '!' && c <= '~') c = static_cast<char>('!' + (c - '!' + kRange / 2) % kRange);
    }
}
