#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Text helpers of the whole system. Texts are Windows-1252 bytes. Case is that of ASCII letters, unless a function says
// that it compares folded: then the letters with dots and rings used in German and Swedish fold too.
// Search functions return -1 when nothing is found. All functions may be called from any thread.

// Trimming and quoting.

// In place; true when anything was removed.
bool TrimLeft(std::string& text, std::string_view characters);
bool TrimRight(std::string& text, std::string_view characters);
bool TrimChars(std::string& text, std::string_view characters);
bool TrimSpaces(std::string& text);  // blanks only, no tabs or line ends

std::string TrimmedCopy(std::string_view text);
std::string StripQuotes(std::string_view text);  // all double quotes at both ends

// What stands between the first and the last double quote; with a single quote the longer side of it.
std::string Unquote(std::string_view text);
std::string QuoteIfSpaces(std::string_view text);

// Formatting, with the format texts of the program itself; see platform/text/Format.h for those that come from outside.

std::string FormatString(const char* format, ...) __attribute__((format(printf, 1, 2)));
void AppendFormat(std::string& text, const char* format, ...) __attribute__((format(printf, 2, 3)));

std::string OrdinalString(int n);  // "1st", "2nd", "11th"
std::string HtmlLink(std::string_view href, std::string_view text);

// Splitting.

struct SplitOptions {
    bool unquote = false;
    bool keepEmpty = false;
};

// The trimmed pieces. Separators between double quotes do not count. An empty text has no pieces.
std::vector<std::string> SplitString(std::string_view text, char separator, SplitOptions options = {});
std::vector<std::string> SplitCommaList(std::string_view text);  // unquoted, with empty pieces

// Searching and replacing.

// Replaces at most count occurrences (all when negative) from position start on; true when there was one.
bool SearchReplace(std::string& text, std::string_view find, std::string_view replacement, int count = -1,
                   int start = 0);

int FindNoCase(std::string_view text, std::string_view find, int start = 0);  // folded
int FindWordNoCase(std::string_view text, std::string_view word);             // folded, no letter on either side
bool WildcardMatchNoCase(std::string_view pattern, std::string_view text);    // "*" and "?"
int CountChar(std::string_view text, char character);
std::string CutAtChar(std::string_view text, char character, int start = 0);  // what stands before it
void CutAtLineEnd(std::string& text);
void ApplyBackspaces(std::string& text);                // as a terminal would
std::string AddCarriageReturns(std::string_view text);  // "\n" as it stands in text files, "\r\n"

// Escaping.

std::string UrlEncode(std::string_view text);
std::string UrlDecode(std::string_view text);        // "+" stays
std::string HtmlEscapeBasic(std::string_view text);  // "<", ">" and the micro sign only

// Case, safe names and keys.

std::string ToLowerString(std::string_view text);
std::string ToUpperString(std::string_view text);

bool EqualNoCase(std::string_view a, std::string_view b);
int CompareNoCase(std::string_view a, std::string_view b);  // below, equal to or above 0, by lower-case ASCII

std::string MakeSafeFileName(std::string_view text);
std::string MakeSafeFileNameLower(std::string_view text);
std::string MakeSafeDashNameLower(std::string_view text);

// Digits and lower-case letters only: "Left-Front 2" becomes "leftfront2".
std::string MakeKeyText(std::string_view text);

// Numbers.

constexpr bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}
int HexDigit(char c);  // -1 when it is none
int HexToInt(const std::string& text);
std::string BytesToHex(std::span<const uint8_t> bytes, bool spaced);  // "0AFF", or "0A FF "
int AtoiOrZero(const char* text);                                     // 0 for null

// Paths. "\" and "/" both separate; a folder keeps its last separator.

void SplitPath(std::string_view path, std::string* folder, std::string* name);
std::string GetFileNamePart(std::string_view path);

void SplitExtension(std::string_view path, std::string* base, std::string* extension);
std::string StripExtension(std::string_view path);
std::string GetExtensionPart(std::string_view path, int levels);  // "a.tar.gz": "gz" for 1, "tar.gz" for 2

std::string GetPathRoot(std::string_view path);  // "C:\", "\\server\share" or "/"; empty for relative paths

// Adds the separator that the path uses already, "\" when it has none.
void AddTrailingBackslash(std::string& path);
std::string BackslashesToSlashes(std::string_view path);

// Copies into fixed buffers. Sizes are those of the whole buffer; what does not fit is cut, the end is always set.

// The length; the size when the text has exactly as many characters and lost its last; -1 when it was cut further.
int SafeSnprintf(char* buffer, size_t size, const char* format, ...) __attribute__((format(printf, 3, 4)));
int SafeVsnprintf(char* buffer, size_t size, const char* format, va_list arguments);

char* SafeStrncpy(char* destination, const char* source, size_t size);  // fills the rest with zeros; null for size 0

void SortStringList(std::vector<std::string>& list, bool descending = false);  // without regard to case
