#pragma once

#include <concepts>
#include <cstdarg>
#include <cstdint>
#include <string>
#include <string_view>

// Formatting with the format texts of the system, which use Microsoft's length codes ("%I64u", "%016I64x").
namespace platform {

// For format texts of the program itself.
std::string FormatText(const char* format, ...) __attribute__((format(printf, 1, 2)));
std::string FormatTextV(const char* format, va_list arguments);

// Into a buffer, always terminated; the length written, or -1 when the text was cut.
int FormatBuffer(char* buffer, size_t size, const char* format, ...) __attribute__((format(printf, 3, 4)));
int FormatBufferV(char* buffer, size_t size, const char* format, va_list arguments);

// For format texts that come from parameters, files or peers ("Gain: %.01f dB"): they can name one value at most, and
// whatever else they hold cannot read memory. An integer code shows a floating value rounded and the other way round.
std::string FormatValue(std::string_view format, double value);
std::string FormatValue(std::string_view format, int64_t value);
std::string FormatValue(std::string_view format, std::string_view text);
template <std::integral Integer>
std::string FormatValue(std::string_view format, Integer value) {
    return FormatValue(format, static_cast<int64_t>(value));
}

}  // namespace platform
