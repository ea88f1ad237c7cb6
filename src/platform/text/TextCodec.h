#pragma once

#include <string>
#include <string_view>

// Texts of the system are Windows-1252 bytes. UTF-8 and UTF-16 exist only where text meets the operating system, a
// browser or a protocol that asks for them.
namespace platform {

std::string Utf8FromText(std::string_view text);  // of any text, with or without letters as below

// Characters without a place in Windows-1252 and invalid sequences become '?'.
std::string TextFromUtf8(std::string_view utf8);
bool IsValidUtf8(std::string_view bytes);
// For a text of any code that was cut to a length. With half a letter at its end UTF-8 would count as something else.
void DropCutCharacter(std::string& text);
// The first letters of a text; one as below has several bytes.
std::string FirstLetters(std::string_view text, int count);

// Names of files, and what people type, have letters that Windows-1252 lacks; names even have bytes that are no UTF-8.
// Each becomes the byte 0x90, which is no character there, and four hexadecimal digits: a UTF-16 unit, or "DC" and the
// byte. Utf8FromText gives the very same name back. All other names are plain text.
std::string TextFromName(std::string_view nativeName);

// What scripts, editors and browsers have written doesn't tell its code. Valid UTF-8 becomes text as a name does;
// everything else is Windows-1252 already. Only for bytes that have just come in: a text of our own may look like UTF-8
// too ("KL\u00C4\u2026").
std::string TextFromOutside(std::string_view bytes);
// For programs outside, and so that TextFromOutside gives the same text back: UTF-8 where Windows-1252 lacks a
// letter or the text would look like UTF-8.
std::string TextForOutside(std::string_view text);
// With "?" for letters that Windows-1252 lacks: what passwords, logs and audio over IP have.
std::string TextInWindows1252(std::string_view text);

// What a key has typed, given by its number in Unicode.
std::string TextOfKey(int character);

// The character at the position, which moves behind it; for whoever shows texts. A byte that is no UTF-8 gives
// kBytesWithoutCharacter plus its value.
char32_t NextCharacter(std::string_view text, size_t& position);
inline constexpr char32_t kBytesWithoutCharacter = 0xDC00;
// The place itself, or the start of the character within which it lies.
size_t CharacterStart(std::string_view text, size_t position);

std::string TextFromUtf16(std::u16string_view utf16);

// What another program has written, without its byte-order mark. UTF-16, which only the mark tells, becomes UTF-8, with
// "?" for a pair of units; other texts keep their bytes.
std::string DropByteOrderMark(std::string_view bytes);

// Unicode character of one text byte, for character tables.
char32_t UnicodeOfTextByte(unsigned char byte);

// --- Idle: no program switches these on ---

std::u16string Utf16FromText(std::string_view text);

}  // namespace platform
