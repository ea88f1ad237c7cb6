#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Idle; text/StringHelpers.h is what runs. These are its functions in the forms of C, on buffers, and a few more.

// On buffers. Sizes are those of the whole buffer; what does not fit is cut, the end is always set.

// Next token of the text, which is changed; pass null to go on where context points. Null at the end.
char* StrTok(char* text, const char* delimiters, char*& context);
int StrFindNoCase(const char* text, const char* find, int start = 0);
const char* FindInBuffer(const char* buffer, const char* find, size_t bufferLength);
void CutAtLineEnd(char* text);

// Into a buffer of at least one byte; returns the length.
int UrlDecodeBuffer(const char* source, int length, char* destination, int size, bool plusToBlank);

// Cuts the digits off the end of the text; false, and 0, when there are none.
bool SplitTrailingNumber(char* text, unsigned& number);

void SplitPathBuffers(const char* path, char* folder, char* name);  // buffers of 260 bytes, either may be null
int GetFileExtension(const char* path, char* extension);            // buffer of 260 bytes; returns the length
void StripExtension(const char* path, char* buffer, size_t size);
void AddTrailingBackslash(char* path, size_t size);
char* SafeStrncat(char* destination, const char* source, size_t size);  // null for size 0

// Names that are safe as one of a file, an identifier or a token. The buffer has room for the source and its end.
void SafeFileNameChars(const char* source, char* destination);
void SafeIdentifierChars(const char* source, char* destination);
void SafeTokenChars(const char* source, char* destination);
void SafeDashChars(const char* source, char* destination);

// Leaves out all carriage returns. At most length bytes, then without an end; returns the bytes written.
int CopyWithoutCR(const char* source, char* destination, int length);

// Byte for byte, so not for characters 0x80 to 0x9F.
void CopyNarrowToWide(const char* source, char16_t* destination, int count);
void CopyWideToNarrow(const char16_t* source, char* destination, int count);

// 1 when converted; 0 when the source was empty or no UTF-8 and stands in the destination as it was.
int Utf8ToAnsi(const char* source, char* destination, int size);

// On strings.

void AssignFormat(std::string& text, const char* format, ...) __attribute__((format(printf, 2, 3)));
std::string HtmlLink(std::string_view href);
void UrlEncodeInPlace(std::string& text);
std::string MakeSafeIdentifier(std::string_view text);
void MakeKeyText(std::string_view text, std::string& out);
double ParseVersionNumber(std::string_view text);  // "1.2.3" is 1.23

inline constexpr int kCodePageUtf8 = 65001, kCodePageWindows1252 = 1252, kCodePageAnsi = 0;
std::string ConvertCodePage(const std::string& text, int sourceCodePage, int targetCodePage);
