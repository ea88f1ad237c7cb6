#pragma once

#include <string>
#include <string_view>

// Texts of the system are Windows-1252 bytes. UTF-8 and UTF-16 exist only where text meets the operating system, a
// browser or a protocol that asks for them.
namespace platform {

std::string Utf8FromText(std::string_view text);

// Characters without a place in Windows-1252 and invalid sequences become '?'.
std::string TextFromUtf8(std::string_view utf8);
bool IsValidUtf8(std::string_view bytes);
std::u32string Utf32FromUtf8(std::string_view utf8);  // as many characters; an invalid sequence is 0xFFFFFFFF

std::u16string Utf16FromText(std::string_view text);
std::string TextFromUtf16(std::u16string_view utf16);

// Unicode character of one text byte, for character tables.
char32_t UnicodeOfTextByte(unsigned char byte);

}  // namespace platform
