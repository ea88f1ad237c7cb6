#include "platform/text/TextCodec.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>
#include <optional>

namespace platform {
namespace {

constexpr char32_t kInvalid = 0xFFFFFFFF;
constexpr char kReplacement = '?';
constexpr char kForeignMark = '\x90';
constexpr size_t kForeignLength = 5;  // with four digits

// Characters of the bytes 0x80 to 0x9F. The five bytes that the code page leaves free stand for the control characters
// of the same number, so that every text survives the way there and back.
constexpr std::array<char16_t, 32> kHighControls = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                                    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                                    0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                                    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

char TextByteOf(char32_t character) {
    if (character < 0x80 || (character >= 0xA0 && character <= 0xFF)) return static_cast<char>(character);
    for (size_t i = 0; i < kHighControls.size(); ++i) {
        if (kHighControls[i] == character) return static_cast<char>(0x80 + i);
    }
    return kReplacement;
}

void AppendUtf8(std::string& out, char32_t character) {
    if (character < 0x80) {
        out += static_cast<char>(character);
    } else if (character < 0x800) {
        out += static_cast<char>(0xC0 | character >> 6);
        out += static_cast<char>(0x80 | (character & 0x3F));
    } else {
        if (character >= 0x10000) out += static_cast<char>(0xF0 | character >> 18);
        out += static_cast<char>(character < 0x10000 ? 0xE0 | character >> 12 : 0x80 | (character >> 12 & 0x3F));
        out += static_cast<char>(0x80 | (character >> 6 & 0x3F));
        out += static_cast<char>(0x80 | (character & 0x3F));
    }
}

// Reads one character and moves position behind it; behind one byte only when the sequence is invalid.
char32_t NextUtf8(std::string_view text, size_t& position) {
    const auto byteAt = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) : 0u; };
    const uint32_t first = byteAt(position++);
    if (first < 0x80) return first;

    size_t more;
    uint32_t character, smallest;
    if (first >= 0xC2 && first <= 0xDF) {
        more = 1, character = first & 0x1F, smallest = 0x80;
    } else if ((first & 0xF0) == 0xE0) {
        more = 2, character = first & 0x0F, smallest = 0x800;
    } else if (first >= 0xF0 && first <= 0xF4) {
        more = 3, character = first & 0x07, smallest = 0x10000;
    } else {
        return kInvalid;
    }
    for (size_t i = 0; i < more; ++i) {
        const uint32_t next = byteAt(position + i);
        if ((next & 0xC0) != 0x80) return kInvalid;
        character = character << 6 | (next & 0x3F);
    }
    const bool isSurrogate = character >= 0xD800 && character <= 0xDFFF;
    if (character < smallest || character > 0x10FFFF || isSurrogate) return kInvalid;
    position += more;
    return character;
}

void AppendForeign(std::string& out, uint32_t unit) {
    constexpr std::string_view kDigits = "0123456789ABCDEF";
    out += kForeignMark;
    for (int shift = 12; shift >= 0; shift -= 4) out += kDigits[unit >> shift & 15];
}

std::optional<uint32_t> ReadForeign(std::string_view text, size_t position) {
    if (position >= text.size() || text[position] != kForeignMark) return {};
    const std::string_view digits = text.substr(position + 1, kForeignLength - 1);
    if (digits.size() < kForeignLength - 1) return {};
    uint32_t unit = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), unit, 16);
    if (error != std::errc() || end != digits.data() + digits.size()) return {};
    return unit;
}

bool IsForeign(char32_t character) {
    return character == static_cast<uint8_t>(kForeignMark) ||
           (character != static_cast<uint8_t>(kReplacement) && TextByteOf(character) == kReplacement);
}

// "CAF\u00C9\u2019S", "COS\u00CC\u2026" and "Spa\u00DF\u2013" are valid as UTF-8 too, but no language has what they
// would be as a single letter behind a Latin one. Of U-umlaut to sharp s that holds whatever follows, since those would
// begin Syriac, Thaana or N'Ko. The other accented letters begin what Polish, Greek or Russian words have there.
bool IsLikelyWindows1252(std::string_view bytes) {
    constexpr std::string_view kDotsQuotesBlank = "\x85\x92\xB4\xA0";
    for (size_t i = 1; i + 1 < bytes.size(); ++i) {
        const int before = bytes[i - 1] | 0x20, letter = static_cast<uint8_t>(bytes[i]);
        const bool isAccented = (letter >= 0xC8 && letter <= 0xCD) || (letter >= 0xD2 && letter <= 0xDF);
        const bool isClear = letter >= 0xDC || kDotsQuotesBlank.find(bytes[i + 1]) != std::string_view::npos;
        if (before >= 'a' && before <= 'z' && isAccented && isClear && bytes.substr(i + 2, 1) < "\x80") return true;
    }
    return false;
}

}  // namespace

char32_t UnicodeOfTextByte(unsigned char byte) {
    return byte >= 0x80 && byte <= 0x9F ? kHighControls[byte - 0x80u] : byte;
}

std::string Utf8FromText(std::string_view text) {
    std::string out;
    out.reserve(text.size() + text.size() / 8);
    for (size_t position = 0; position < text.size();) {
        const char32_t character = NextCharacter(text, position);
        const bool isByte = character >= kBytesWithoutCharacter + 0x80 && character <= kBytesWithoutCharacter + 0xFF;
        if (isByte) {
            out += static_cast<char>(character - kBytesWithoutCharacter);
        } else {
            AppendUtf8(out, character);
        }
    }
    return out;
}

// A text from outside must not hide a "/" from whoever checks it, so ASCII never counts.
char32_t NextCharacter(std::string_view text, size_t& position) {
    const size_t start = position++;
    const char32_t plain = UnicodeOfTextByte(static_cast<unsigned char>(text[start]));
    const std::optional<uint32_t> unit = ReadForeign(text, start);
    if (!unit) return plain;
    if ((*unit & 0xFC00) == 0xD800) {
        const std::optional<uint32_t> second = ReadForeign(text, start + kForeignLength);
        if (!second || (*second & 0xFC00) != 0xDC00) return plain;
        position = start + 2 * kForeignLength;
        return 0x10000 + ((*unit & 0x3FF) << 10 | (*second & 0x3FF));
    }
    const bool isByte = *unit >= kBytesWithoutCharacter + 0x80 && *unit <= kBytesWithoutCharacter + 0xFF;
    const bool isHalfPair = (*unit & 0xFC00) == 0xDC00;
    if (!isByte && (isHalfPair || *unit < 0x80)) return plain;
    position = start + kForeignLength;
    return *unit;
}

size_t CharacterStart(std::string_view text, size_t position) {
    const size_t before = std::min(position, 2 * kForeignLength);
    for (size_t start = position - before; start < position; ++start) {
        size_t end = start;
        (void)NextCharacter(text, end);
        if (end > position) return start;
    }
    return position;
}

std::string FirstLetters(std::string_view text, int count) {
    size_t end = 0;
    for (int i = 0; i < count && end < text.size(); ++i) (void)NextCharacter(text, end);
    return std::string(text.substr(0, end));
}

std::string TextFromName(std::string_view nativeName) {
    std::string out;
    out.reserve(nativeName.size());
    for (size_t position = 0; position < nativeName.size();) {
        const auto first = static_cast<uint8_t>(nativeName[position]);
        const char32_t character = NextUtf8(nativeName, position);
        if (character == kInvalid) {
            AppendForeign(out, kBytesWithoutCharacter + first);
        } else if (character >= 0x10000) {
            AppendForeign(out, 0xD800 | (character - 0x10000) >> 10);
            AppendForeign(out, 0xDC00 | (character & 0x3FF));
        } else if (IsForeign(character)) {
            AppendForeign(out, character);
        } else {
            out += TextByteOf(character);
        }
    }
    return out;
}

std::string TextOfKey(int character) {
    std::string utf8;
    AppendUtf8(utf8, static_cast<char32_t>(character));
    return TextFromName(utf8);
}

std::string TextFromOutside(std::string_view bytes) {
    return IsValidUtf8(bytes) && !IsLikelyWindows1252(bytes) ? TextFromName(bytes) : std::string(bytes);
}

std::string TextForOutside(std::string_view text) {
    std::string utf8 = Utf8FromText(text);
    const bool isPlain = TextFromUtf8(utf8) == text && TextFromOutside(text) == text;
    const bool isReadable = Utf8FromText(TextFromOutside(utf8)) == utf8;  // not with a file's name that is no UTF-8
    return isPlain || !isReadable ? std::string(text) : utf8;
}

std::string TextInWindows1252(std::string_view text) {
    return TextFromUtf8(Utf8FromText(text));
}

std::string TextFromUtf8(std::string_view utf8) {
    std::string out;
    out.reserve(utf8.size());
    for (size_t position = 0; position < utf8.size();) out += TextByteOf(NextUtf8(utf8, position));
    return out;
}

bool IsValidUtf8(std::string_view bytes) {
    for (size_t position = 0; position < bytes.size();) {
        if (NextUtf8(bytes, position) == kInvalid) return false;
    }
    return true;
}

void DropCutCharacter(std::string& text) {
    constexpr int kMostCutBytes = 3;
    for (int i = 0; i < kMostCutBytes && !IsValidUtf8(text); ++i) text.pop_back();
}

std::string TextFromUtf16(std::u16string_view utf16) {
    std::string out;
    out.reserve(utf16.size());
    for (size_t i = 0; i < utf16.size(); ++i) {
        const bool isPair = (utf16[i] & 0xFC00) == 0xD800 && i + 1 < utf16.size() && (utf16[i + 1] & 0xFC00) == 0xDC00;
        out += TextByteOf(isPair ? kInvalid : utf16[i]);
        if (isPair) ++i;
    }
    return out;
}

std::string DropByteOrderMark(std::string_view bytes) {
    if (bytes.starts_with("\xEF\xBB\xBF")) return std::string(bytes.substr(3));
    const bool isLittleEndian = bytes.starts_with("\xFF\xFE");
    if (!isLittleEndian && !bytes.starts_with("\xFE\xFF")) return std::string(bytes);
    std::string out;
    for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
        const auto high = static_cast<uint8_t>(bytes[i + isLittleEndian]);
        const auto low = static_cast<uint8_t>(bytes[i + !isLittleEndian]);
        const char32_t unit = high << 8 | low;
        const bool isFirstOfPair = (unit & 0xFC00) == 0xD800, isSecondOfPair = (unit & 0xFC00) == 0xDC00;
        if (!isSecondOfPair) AppendUtf8(out, isFirstOfPair ? kReplacement : unit);
    }
    return out;
}

// --- Idle: no program switches these on ---

std::u16string Utf16FromText(std::string_view text) {
    std::u16string out;
    out.reserve(text.size());
    for (const char byte : text) {
        out += static_cast<char16_t>(UnicodeOfTextByte(static_cast<unsigned char>(byte)));
    }
    return out;
}

}  // namespace platform
