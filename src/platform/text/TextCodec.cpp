#include "platform/text/TextCodec.h"

#include <array>
#include <cstdint>

namespace platform {
namespace {

constexpr char32_t kInvalid = 0xFFFFFFFF;
constexpr char kReplacement = '?';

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
        out += static_cast<char>(0xE0 | character >> 12);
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

}  // namespace

char32_t UnicodeOfTextByte(unsigned char byte) {
    return byte >= 0x80 && byte <= 0x9F ? kHighControls[byte - 0x80u] : byte;
}

std::string Utf8FromText(std::string_view text) {
    std::string out;
    out.reserve(text.size() + text.size() / 8);
    for (const char byte : text) AppendUtf8(out, UnicodeOfTextByte(static_cast<unsigned char>(byte)));
    return out;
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

std::u32string Utf32FromUtf8(std::string_view utf8) {
    std::u32string out;
    for (size_t position = 0; position < utf8.size();) out += NextUtf8(utf8, position);
    return out;
}

std::u16string Utf16FromText(std::string_view text) {
    std::u16string out;
    out.reserve(text.size());
    for (const char byte : text) {
        out += static_cast<char16_t>(UnicodeOfTextByte(static_cast<unsigned char>(byte)));
    }
    return out;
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

}  // namespace platform
