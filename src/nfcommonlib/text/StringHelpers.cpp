#include "nfcommonlib/text/StringHelpers.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <cstring>

#include "platform/text/Format.h"

namespace {

constexpr std::string_view kPathSeparators = "\\/";

using CharTable = std::array<char, 256>;

constexpr unsigned char Byte(char c) {
    return static_cast<unsigned char>(c);
}
constexpr char AsciiLower(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
}
constexpr char AsciiUpper(char c) {
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c;
}
constexpr CharTable MakeFileNameTable() {
    constexpr std::string_view kLatinLetters = "AAAAAAACEEEEIIIIDNOOOOOxOUUUUY_Saaaaaaaceeeeiiiidnooooo_ouuuuy_y";
    CharTable table{};
    for (int c = 1; c < 256; ++c) {
        const bool isPlain = c > 0x20 && c < 0x7F;
        table[c] = c >= 0xC0 ? kLatinLetters[c - 0xC0] : isPlain ? static_cast<char>(c) : '_';
    }
    for (const char c : {'<', '>', '?', '|'}) table[Byte(c)] = '_';
    for (const char c : {'*', '/', ':', '\\'}) table[Byte(c)] = '-';
    table[Byte('"')] = '\'';
    return table;
}

constexpr CharTable MakeDashTable() {
    CharTable table = MakeFileNameTable();
    for (char& c : table) c = c == '_' ? '-' : c;
    for (const char c : {',', '.'}) table[Byte(c)] = '-';
    return table;
}

constexpr char FoldLetter(char c) {
    switch (Byte(c)) {
        case 0xC4:
        case 0xC5:
        case 0xD6:
        case 0xDC:
            return static_cast<char>(Byte(c) + 0x20);
        default:
            return AsciiLower(c);
    }
}

constexpr CharTable MakeFoldTable() {
    CharTable table{};
    for (int c = 0; c < 256; ++c) table[c] = FoldLetter(static_cast<char>(c));
    return table;
}

// 0 for bytes that keys leave out.
constexpr CharTable MakeKeyTable() {
    CharTable table{};
    for (int c = 0; c < 256; ++c) {
        const char folded = FoldLetter(static_cast<char>(c));
        const bool isLetter = folded >= 'a' && folded <= 'z';
        const bool hasDots =
            Byte(folded) == 0xE4 || Byte(folded) == 0xE5 || Byte(folded) == 0xF6 || Byte(folded) == 0xFC;
        table[c] = isLetter || hasDots || IsDigit(folded) ? folded : '\0';
    }
    return table;
}

constexpr CharTable kFileNameTable = MakeFileNameTable();
constexpr CharTable kDashTable = MakeDashTable();
constexpr CharTable kFoldTable = MakeFoldTable();
constexpr CharTable kKeyTable = MakeKeyTable();

char Fold(char c) {
    return kFoldTable[Byte(c)];
}
bool IsLetter(char c) {
    return (AsciiLower(c) >= 'a' && AsciiLower(c) <= 'z') || Byte(c) >= 0xC0;
}

std::string MapThrough(const CharTable& table, std::string_view text) {
    std::string out(text);
    for (char& c : out) c = table[Byte(c)];
    return out;
}

// The byte that the three characters "%41" at this place spell, or -1.
int DecodePercent(std::string_view text, size_t at) {
    if (at + 2 >= text.size() || text[at] != '%') return -1;
    const int high = HexDigit(text[at + 1]), low = HexDigit(text[at + 2]);
    return high < 0 || low < 0 ? -1 : high * 16 + low;
}

size_t NameStart(std::string_view path) {
    const size_t separator = path.find_last_of(kPathSeparators);
    return separator == std::string_view::npos ? 0 : separator + 1;
}

}  // namespace

bool TrimLeft(std::string& text, std::string_view characters) {
    const size_t kept = std::min(text.find_first_not_of(characters), text.size());
    text.erase(0, kept);
    return kept > 0;
}

bool TrimRight(std::string& text, std::string_view characters) {
    const size_t before = text.size();
    text.erase(text.find_last_not_of(characters) + 1);
    return text.size() < before;
}

bool TrimChars(std::string& text, std::string_view characters) {
    const bool left = TrimLeft(text, characters);
    const bool right = TrimRight(text, characters);
    return left || right;
}

bool TrimSpaces(std::string& text) {
    return TrimChars(text, " ");
}

std::string TrimmedCopy(std::string_view text) {
    std::string out(text);
    TrimSpaces(out);
    return out;
}

std::string StripQuotes(std::string_view text) {
    std::string out(text);
    TrimChars(out, "\"");
    return out;
}

std::string Unquote(std::string_view text) {
    const size_t first = text.find('"');
    if (first == std::string_view::npos) return std::string(text);
    const size_t last = text.rfind('"');
    if (last > first) return std::string(text.substr(first + 1, last - first - 1));
    return std::string(first + 1 > text.size() - first ? text.substr(0, first) : text.substr(first + 1));
}

std::string QuoteIfSpaces(std::string_view text) {
    std::string out(text);
    return text.find(' ') == std::string_view::npos ? out : '"' + out + '"';
}

std::string FormatString(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string out = platform::FormatTextV(format, arguments);
    va_end(arguments);
    return out;
}

void AppendFormat(std::string& text, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    text += platform::FormatTextV(format, arguments);
    va_end(arguments);
}

std::string OrdinalString(int n) {
    const bool isRegular = n >= 0 && (n % 100 < 11 || n % 100 > 13);
    const int digit = isRegular ? n % 10 : 0;
    const char* suffix = digit == 1 ? "st" : digit == 2 ? "nd" : digit == 3 ? "rd" : "th";
    return std::to_string(n) + suffix;
}

std::string HtmlLink(std::string_view href, std::string_view text) {
    return "<a href=\"" + std::string(href) + "\">" + std::string(text) + "</a>";
}

std::vector<std::string> SplitString(std::string_view text, char separator, SplitOptions options) {
    if (text.empty()) return {};
    std::vector<std::string> pieces;
    bool isQuoted = false;
    size_t start = 0;
    for (size_t i = 0; i <= text.size(); ++i) {
        const bool isEnd = i == text.size();
        if (!isEnd && text[i] == '"') isQuoted = !isQuoted;
        if (!isEnd && (isQuoted || text[i] != separator)) continue;
        std::string piece = TrimmedCopy(text.substr(start, i - start));
        if (options.unquote) piece = Unquote(piece);
        if (options.keepEmpty || !piece.empty()) pieces.push_back(std::move(piece));
        start = i + 1;
    }
    return pieces;
}

std::vector<std::string> SplitCommaList(std::string_view text) {
    return SplitString(text, ',', {.unquote = true, .keepEmpty = true});
}

bool SearchReplace(std::string& text, std::string_view find, std::string_view replacement, int count, int start) {
    if (find.empty() || count == 0) return false;
    std::string out;
    size_t copied = 0;
    size_t found = text.find(find, static_cast<size_t>(std::max(start, 0)));
    if (found == std::string::npos) return false;
    for (; found != std::string::npos && count != 0; --count) {
        out.append(text, copied, found - copied).append(replacement);
        copied = found + find.size();
        found = text.find(find, copied);
    }
    out.append(text, copied);
    text = std::move(out);
    return true;
}

int FindNoCase(std::string_view text, std::string_view find, int start) {
    const auto from = static_cast<size_t>(std::max(start, 0));
    if (from > text.size()) return -1;
    const auto isSame = [](char a, char b) { return Fold(a) == Fold(b); };
    const auto at =
        std::search(text.begin() + static_cast<ptrdiff_t>(from), text.end(), find.begin(), find.end(), isSame);
    return at == text.end() && !find.empty() ? -1 : static_cast<int>(at - text.begin());
}

int FindWordNoCase(std::string_view text, std::string_view word) {
    if (word.empty()) return -1;
    for (int at = FindNoCase(text, word); at >= 0; at = FindNoCase(text, word, at + 1)) {
        const auto begin = static_cast<size_t>(at);
        const size_t end = begin + word.size();
        const bool startsHere = begin == 0 || !IsLetter(text[begin - 1]);
        if (startsHere && (end == text.size() || !IsLetter(text[end]))) return at;
    }
    return -1;
}

bool WildcardMatchNoCase(std::string_view pattern, std::string_view text) {
    size_t p = 0, t = 0;
    size_t starPattern = std::string_view::npos, starText = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            starPattern = ++p;
            starText = t;
        } else if (p < pattern.size() && (pattern[p] == '?' || AsciiUpper(pattern[p]) == AsciiUpper(text[t]))) {
            ++p;
            ++t;
        } else if (starPattern != std::string_view::npos) {
            p = starPattern;
            t = ++starText;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

int CountChar(std::string_view text, char character) {
    return static_cast<int>(std::count(text.begin(), text.end(), character));
}

std::string CutAtChar(std::string_view text, char character, int start) {
    return std::string(text.substr(0, text.find(character, static_cast<size_t>(std::max(start, 0)))));
}

void CutAtLineEnd(std::string& text) {
    text.erase(std::min(text.find_first_of("\r\n"), text.size()));
}

void ApplyBackspaces(std::string& text) {
    size_t kept = 0;
    for (const char c : text) {
        const bool isErase = c == '\b' || c == '\x7F';
        if (!isErase) text[kept++] = c;
        if (isErase && kept > 0) --kept;
    }
    text.resize(kept);
}

std::string AddCarriageReturns(std::string_view text) {
    std::string out;
    out.reserve(text.size() + text.size() / 32 + 1);
    for (const char c : text) {
        if (c == '\n') out += '\r';
        out += c;
    }
    return out;
}

std::string UrlEncode(std::string_view text) {
    constexpr std::string_view kEscaped = " \"#$%&+,/:;<=>?@[\\]^`{|}~";
    std::string out;
    out.reserve(text.size() + text.size() / 2);
    for (const char c : text) {
        const bool isControl = (Byte(c) > 0 && Byte(c) < 0x20) || Byte(c) >= 0x80;
        const bool isEscaped = kEscaped.find(c) != std::string_view::npos;
        if (isControl || isEscaped) {
            const char* digits = isEscaped ? "0123456789ABCDEF" : "0123456789abcdef";
            out += '%';
            out += digits[Byte(c) >> 4];
            out += digits[Byte(c) & 15];
        } else {
            out += c;
        }
    }
    return out;
}

std::string UrlDecode(std::string_view text) {
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const int decoded = DecodePercent(text, i);
        out += decoded < 0 ? text[i] : static_cast<char>(decoded);
        if (decoded >= 0) i += 2;
    }
    return out;
}

std::string HtmlEscapeBasic(std::string_view text) {
    std::string out;
    out.reserve(text.size());
    for (const char c : text) {
        if (c == '<') {
            out += "&#60;";
        } else if (c == '>') {
            out += "&#62;";
        } else if (Byte(c) == 0xB5) {
            out += "&micro;";
        } else {
            out += c;
        }
    }
    return out;
}

std::string ToLowerString(std::string_view text) {
    std::string out(text);
    for (char& c : out) c = AsciiLower(c);
    return out;
}

std::string ToUpperString(std::string_view text) {
    std::string out(text);
    for (char& c : out) c = AsciiUpper(c);
    return out;
}

bool EqualNoCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CompareNoCase(a, b) == 0;
}

int CompareNoCase(std::string_view a, std::string_view b) {
    const size_t shared = std::min(a.size(), b.size());
    for (size_t i = 0; i < shared; ++i) {
        const int difference = Byte(AsciiLower(a[i])) - Byte(AsciiLower(b[i]));
        if (difference != 0) return difference;
    }
    return a.size() < b.size() ? -1 : a.size() > b.size() ? 1 : 0;
}

std::string MakeSafeFileName(std::string_view text) {
    return MapThrough(kFileNameTable, text);
}
std::string MakeSafeFileNameLower(std::string_view text) {
    return ToLowerString(MakeSafeFileName(text));
}
std::string MakeSafeDashNameLower(std::string_view text) {
    return ToLowerString(MapThrough(kDashTable, text));
}

std::string MakeKeyText(std::string_view text) {
    std::string out;
    out.reserve(text.size());
    for (const char c : text) {
        if (const char mapped = kKeyTable[Byte(c)]) out += mapped;
    }
    return out;
}

std::string BytesToHex(std::span<const uint8_t> bytes, bool spaced) {
    std::string out;
    for (const uint8_t byte : bytes) AppendFormat(out, "%02X%s", byte, spaced ? " " : "");
    return out;
}

int AtoiOrZero(const char* text) {
    return text ? std::atoi(text) : 0;
}

int HexDigit(char c) {
    if (IsDigit(c)) return c - '0';
    const char lower = AsciiLower(c);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

int HexToInt(const std::string& text) {
    return static_cast<int>(std::clamp<long>(std::strtol(text.c_str(), nullptr, 16), INT_MIN, INT_MAX));
}

void SplitPath(std::string_view path, std::string* folder, std::string* name) {
    const std::string whole(path);  // folder or name may be the path itself
    const size_t nameStart = NameStart(whole);
    if (folder) *folder = whole.substr(0, nameStart);
    if (name) *name = whole.substr(nameStart);
}

std::string GetFileNamePart(std::string_view path) {
    return std::string(path.substr(NameStart(path)));
}

void SplitExtension(std::string_view path, std::string* base, std::string* extension) {
    const std::string whole(path);
    const size_t point = whole.rfind('.');
    if (base) *base = whole.substr(0, point);
    if (extension) *extension = point == std::string::npos ? "" : whole.substr(point + 1);
}

std::string StripExtension(std::string_view path) {
    return std::string(path.substr(0, path.rfind('.')));
}

std::string GetExtensionPart(std::string_view path, int levels) {
    size_t start = std::string_view::npos;
    size_t searchEnd = path.size();
    for (int i = 0; i < levels && searchEnd > 0; ++i) {
        const size_t point = path.rfind('.', searchEnd - 1);
        if (point == std::string_view::npos) break;
        start = point + 1;
        searchEnd = point;
    }
    return start == std::string_view::npos ? std::string() : std::string(path.substr(start));
}

std::string GetPathRoot(std::string_view path) {
    const std::string text = TrimmedCopy(path);
    if (text.starts_with("\\\\")) {
        const size_t server = text.find('\\', 2);
        return server == std::string::npos ? text : text.substr(0, text.find('\\', server + 1));
    }
    if (text.starts_with('/')) return "/";
    if (text.size() < 2 || text[1] != ':') return "";
    if (text.size() == 2) return text + '\\';
    return kPathSeparators.find(text[2]) == std::string_view::npos ? "" : text.substr(0, 3);
}

void AddTrailingBackslash(std::string& path) {
    if (path.empty() || kPathSeparators.find(path.back()) != std::string_view::npos) return;
    path += path.find('/') != std::string::npos ? '/' : '\\';
}
std::string BackslashesToSlashes(std::string_view path) {
    std::string out(path);
    std::replace(out.begin(), out.end(), '\\', '/');
    return out;
}

int SafeSnprintf(char* buffer, size_t size, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int result = SafeVsnprintf(buffer, size, format, arguments);
    va_end(arguments);
    return result;
}

int SafeVsnprintf(char* buffer, size_t size, const char* format, va_list arguments) {
    if (size == 0) return -1;
    va_list again;
    va_copy(again, arguments);
    int result = platform::FormatBufferV(buffer, size, format, arguments);
    if (result < 0 && platform::FormatTextV(format, again).size() == size) result = static_cast<int>(size);
    va_end(again);
    return result;
}

char* SafeStrncpy(char* destination, const char* source, size_t size) {
    if (size == 0) return nullptr;
    const size_t length = strnlen(source, size - 1);
    std::memmove(destination, source, length);
    std::memset(destination + length, 0, size - length);
    return destination;
}

void SortStringList(std::vector<std::string>& list, bool descending) {
    std::sort(list.begin(), list.end(), [descending](const std::string& a, const std::string& b) {
        return descending ? CompareNoCase(b, a) < 0 : CompareNoCase(a, b) < 0;
    });
}
