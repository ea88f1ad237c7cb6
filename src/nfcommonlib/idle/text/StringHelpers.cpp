#include "nfcommonlib/idle/text/StringHelpers.h"

#include <algorithm>
#include <climits>
#include <cstdarg>
#include <cstdlib>
#include <cstring>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/Format.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr size_t kPathBufferBytes = 260;

int CopyToBuffer(std::string_view source, char* destination, size_t size) {
    const size_t length = std::min(source.size(), size - 1);
    std::memcpy(destination, source.data(), length);
    destination[length] = '\0';
    return static_cast<int>(length);
}

std::string MakeSafeToken(std::string_view text) {
    std::string out = MakeSafeFileName(text);
    std::ranges::replace(out, ',', '_');
    std::ranges::replace(out, '.', '_');
    return out;
}

void CopyWhole(const std::string& source, char* destination) {
    std::memcpy(destination, source.c_str(), source.size() + 1);
}

}  // namespace

char* StrTok(char* text, const char* delimiters, char*& context) {
    if (!text) text = context;
    if (text) text += std::strspn(text, delimiters);
    if (!text || !*text) {
        context = nullptr;
        return nullptr;
    }
    char* end = text + std::strcspn(text, delimiters);
    context = *end ? end + 1 : nullptr;
    *end = '\0';
    return text;
}

int StrFindNoCase(const char* text, const char* find, int start) {
    return FindNoCase(text, find, start);
}

const char* FindInBuffer(const char* buffer, const char* find, size_t bufferLength) {
    const size_t at = std::string_view(buffer, bufferLength).find(find);
    return at < bufferLength ? buffer + at : nullptr;
}

void CutAtLineEnd(char* text) {
    text[std::strcspn(text, "\r\n")] = '\0';
}

int UrlDecodeBuffer(const char* source, int length, char* destination, int size, bool plusToBlank) {
    std::string text(source, static_cast<size_t>(std::max(length, 0)));
    if (plusToBlank) std::ranges::replace(text, '+', ' ');
    return CopyToBuffer(UrlDecode(text), destination, static_cast<size_t>(size));
}

bool SplitTrailingNumber(char* text, unsigned& number) {
    char* digits = text + std::strlen(text);
    while (digits > text && IsDigit(digits[-1])) --digits;
    number = 0;
    if (!*digits) return false;
    number = static_cast<unsigned>(std::clamp<long>(std::strtol(digits, nullptr, 10), 0, INT_MAX));
    *digits = '\0';
    return true;
}

void SplitPathBuffers(const char* path, char* folder, char* name) {
    std::string folderText, nameText;
    SplitPath(std::string_view(path).substr(0, kPathBufferBytes - 1), &folderText, &nameText);
    if (folder) CopyToBuffer(folderText, folder, kPathBufferBytes);
    if (name) CopyToBuffer(nameText, name, kPathBufferBytes);
}

int GetFileExtension(const char* path, char* extension) {
    return CopyToBuffer(path ? GetExtensionPart(path, 1) : "", extension, kPathBufferBytes);
}

void StripExtension(const char* path, char* buffer, size_t size) {
    if (path != buffer && !SafeStrncpy(buffer, path, size)) return;
    if (char* point = std::strrchr(buffer, '.')) *point = '\0';
}

void AddTrailingBackslash(char* path, size_t size) {
    std::string text = path;
    AddTrailingBackslash(text);
    if (text.size() < size) CopyWhole(text, path);
}

char* SafeStrncat(char* destination, const char* source, size_t size) {
    if (size == 0) return nullptr;
    const size_t used = strnlen(destination, size);
    if (used < size) CopyToBuffer(source, destination + used, size - used);
    return destination;
}

void SafeFileNameChars(const char* source, char* destination) {
    CopyWhole(MakeSafeFileName(source), destination);
}
void SafeIdentifierChars(const char* source, char* destination) {
    CopyWhole(MakeSafeIdentifier(source), destination);
}
void SafeTokenChars(const char* source, char* destination) {
    CopyWhole(MakeSafeToken(source), destination);
}
void SafeDashChars(const char* source, char* destination) {
    std::string text = MakeSafeToken(source);
    std::ranges::replace(text, '_', '-');
    CopyWhole(text, destination);
}

int CopyWithoutCR(const char* source, char* destination, int length) {
    int written = 0;
    while (written < length) {
        const char c = *source++;
        if (c != '\r') destination[written++] = c;
        if (!c) break;
    }
    return written;
}

void CopyNarrowToWide(const char* source, char16_t* destination, int count) {
    while (--count > 0 && *source) *destination++ = static_cast<unsigned char>(*source++);
    *destination = 0;
}

void CopyWideToNarrow(const char16_t* source, char* destination, int count) {
    while (--count > 0 && *source) *destination++ = static_cast<char>(*source++);
    *destination = '\0';
}

int Utf8ToAnsi(const char* source, char* destination, int size) {
    const std::string_view text(source);
    const bool isConverted = !text.empty() && platform::IsValidUtf8(text);
    CopyToBuffer(isConverted ? platform::TextFromUtf8(text) : std::string(text), destination,
                 static_cast<size_t>(size));
    return isConverted ? 1 : 0;
}

void AssignFormat(std::string& text, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    text = platform::FormatTextV(format, arguments);
    va_end(arguments);
}

std::string HtmlLink(std::string_view href) {
    return HtmlLink(href, href);
}

void UrlEncodeInPlace(std::string& text) {
    text = UrlEncode(text);
}

std::string MakeSafeIdentifier(std::string_view text) {
    std::string out = MakeSafeFileName(text);
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == ' ') out[i] = ' ';
    }
    return out;
}

void MakeKeyText(std::string_view text, std::string& out) {
    out = MakeKeyText(text);
}

double ParseVersionNumber(std::string_view text) {
    constexpr size_t kMaxCharacters = 20;
    std::string number;
    bool hasPoint = false;
    for (const char c : text.substr(0, kMaxCharacters)) {
        if (c != '.' || !hasPoint) number += c;
        hasPoint = hasPoint || c == '.';
    }
    return std::atof(number.c_str());
}

std::string ConvertCodePage(const std::string& text, int sourceCodePage, int targetCodePage) {
    const auto isText = [](int codePage) { return codePage == kCodePageWindows1252 || codePage == kCodePageAnsi; };
    const auto isKnown = [&](int codePage) { return codePage == kCodePageUtf8 || isText(codePage); };
    if (!isKnown(sourceCodePage) || !isKnown(targetCodePage)) return "";
    if (isText(sourceCodePage) == isText(targetCodePage)) return text;
    return isText(targetCodePage) ? platform::TextFromUtf8(text) : platform::Utf8FromText(text);
}
