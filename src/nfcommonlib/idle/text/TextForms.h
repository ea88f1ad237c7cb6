#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Idle. Texts and numbers in the forms that labels, displays and diagnostics want. Windows-1252, as in StringHelpers.h.

// Escaping and cutting.

std::string DoubleAmpersands(std::string_view text);  // a single one marks a label's hot key
std::string DoubleBackslashes(std::string_view text);
void AppendSecondNul(char* text);  // ends a list of texts; the buffer must have room for it

// Turns the first " - " into two blanks and a line feed. Returns its position, -1 when there is none.
int BreakLineAtDash(std::string& text);
std::string KeepLastChars(std::string_view text, size_t count);
std::u16string KeepLastCharsWide(std::u16string_view text, size_t count);
bool IsAllChar(std::string_view text, char character);  // false for an empty text

// Numbers.

std::string Format64BitBinary(uint64_t value);  // the highest bit first
std::string FormatByteSize(int64_t bytes, std::string_view prefix = "", std::string_view suffix = "");  // "12 KB"
std::string IntListToText(std::span<const int32_t> values);                                             // "1,2,3"

// Character tables; all work in place.

void TitleCaseWide(std::u16string& text);     // "it's 2ND" becomes "It's 2nd"
size_t FoldToAscii(std::string& text);        // letters lose their accents; returns the length
void ConvertToLcdCharset(std::string& text);  // for the character display of a front panel
// Keeps a text from a casual look, and no more than that. A second call restores it.
void ScrambleText(std::string& text);
