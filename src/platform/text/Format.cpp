#include "platform/text/Format.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <limits>

namespace platform {
namespace {

constexpr std::string_view kFlags = "-+ #0";
constexpr int kMaxFieldWidth = 500;  // of format texts from outside

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

// A format text in the form that this system's C library reads. Texts without Microsoft codes, nearly all, are passed
// on as they are.
class CNativeFormat {
public:
    explicit CNativeFormat(const char* format) : text_(format) {
        for (const char* at = std::strchr(format, '%'); at; at = std::strchr(at, '%')) {
            if (at[1] == '%') {
                at += 2;
                continue;
            }
            const char* code = at + 1 + std::strspn(at + 1, "-+ #0123456789.*");
            if (*code == 'I') {
                Translate(format);
                return;
            }
            at = code;
        }
    }
    const char* Get() const { return text_; }

private:
    void Translate(const char* format) {
        const char* at = format;
        while (*at) {
            if (*at != '%') {
                translated_ += *at++;
                continue;
            }
            const size_t head = 1 + std::strspn(at + 1, "-+ #0123456789.*");
            translated_.append(at, head);
            at += head;
            if (std::strncmp(at, "I64", 3) == 0) {
                translated_ += "ll";
                at += 3;
            } else if (std::strncmp(at, "I32", 3) == 0) {
                at += 3;
            } else if (*at == 'I') {
                translated_ += 'z';
                ++at;
            }
            if (*at) translated_ += *at++;
        }
        text_ = translated_.c_str();
    }

    const char* text_;
    std::string translated_;
};

// The one place for a value in a format text from outside, checked and bounded.
struct ValueField {
    std::string flags;
    int width = 0;
    int precision = -1;
    int bits = 32;  // of an integer, by its length code
    char conversion = 0;
};

int ReadNumber(std::string_view format, size_t& at) {
    int number = 0;
    for (; at < format.size() && IsDigit(format[at]); ++at) {
        number = std::min(number * 10 + (format[at] - '0'), kMaxFieldWidth);
    }
    return number;
}

int ReadLengthCode(std::string_view format, size_t& at) {
    struct Code {
        std::string_view text;
        int bits;
    };
    static constexpr std::array<Code, 11> kCodes = {{{"I64", 64},
                                                     {"I32", 32},
                                                     {"I", 64},
                                                     {"ll", 64},
                                                     {"hh", 8},
                                                     {"l", 32},
                                                     {"h", 16},
                                                     {"j", 64},
                                                     {"z", 64},
                                                     {"t", 64},
                                                     {"L", 64}}};
    for (const Code& code : kCodes) {
        if (format.substr(at).starts_with(code.text)) {
            at += code.text.size();
            return code.bits;
        }
    }
    return 32;
}

// Reads what follows a '%'; conversion stays 0, and at where it was, when that is no field for a value.
ValueField ReadField(std::string_view format, size_t& at) {
    ValueField field;
    size_t next = at;
    while (next < format.size() && kFlags.find(format[next]) != kFlags.npos) {
        if (field.flags.find(format[next]) == field.flags.npos) field.flags += format[next];
        ++next;
    }
    field.width = ReadNumber(format, next);
    if (next < format.size() && format[next] == '.') {
        ++next;
        field.precision = ReadNumber(format, next);
    }
    field.bits = ReadLengthCode(format, next);
    if (next < format.size() && std::string_view("diuxXocfFeEgGaAs").find(format[next]) != std::string_view::npos) {
        field.conversion = format[next];
        at = next + 1;
    }
    return field;
}

template <class Value>
std::string PrintField(const ValueField& field, const char* length, char conversion, Value value) {
    std::string format = "%";
    format.append(field.flags).append("*.*").append(length) += conversion;
    // The longest is the largest double with all digits behind the point.
    std::array<char, std::numeric_limits<double>::max_exponent10 + kMaxFieldWidth + 16> buffer;
    const int size = std::snprintf(buffer.data(), buffer.size(), format.c_str(), field.width, field.precision, value);
    return std::string(buffer.data(), static_cast<size_t>(std::max(size, 0)));
}

bool IsIntegerConversion(char conversion) {
    return std::string_view("diuxXoc").find(conversion) != std::string_view::npos;
}

std::string PrintText(const ValueField& field, std::string_view text) {
    std::string out(
        field.precision >= 0 && field.conversion == 's' ? text.substr(0, static_cast<size_t>(field.precision)) : text);
    const auto width = static_cast<size_t>(field.width);
    if (out.size() >= width) return out;
    const bool isLeft = field.flags.find('-') != std::string::npos;
    out.insert(isLeft ? out.size() : 0, width - out.size(), ' ');
    return out;
}

std::string PrintInteger(const ValueField& field, int64_t value) {
    if (field.conversion == 'c') return PrintText(field, std::string(1, static_cast<char>(value)));
    if (field.conversion == 'd' || field.conversion == 'i') {
        if (field.bits == 16) value = static_cast<int16_t>(value);
        if (field.bits == 8) value = static_cast<int8_t>(value);
        return PrintField(field, "ll", field.conversion, static_cast<long long>(value));
    }
    // A negative value shows the bits that its length code names; larger ones are not cut to 32 bits.
    auto bits = static_cast<unsigned long long>(value);
    const bool fitsInInt = value >= std::numeric_limits<int32_t>::min() && value < 0;
    if (field.bits == 32 && fitsInInt) bits = static_cast<uint32_t>(value);
    if (field.bits == 16) bits = static_cast<uint16_t>(value);
    if (field.bits == 8) bits = static_cast<uint8_t>(value);
    return PrintField(field, "ll", field.conversion, bits);
}

int64_t RoundToInteger(double value) {
    if (std::isnan(value)) return 0;
    constexpr double kLimit = 9.2233720368547748e18;  // largest double below 2^63
    return std::llround(std::clamp(value, -kLimit, kLimit));
}

std::string PrintValue(const ValueField& field, double value) {
    if (field.conversion == 's') return PrintText(field, FormatText("%g", value));
    if (IsIntegerConversion(field.conversion)) return PrintInteger(field, RoundToInteger(value));
    return PrintField(field, "", field.conversion, value);
}

std::string PrintValue(const ValueField& field, int64_t value) {
    if (field.conversion == 's') return PrintText(field, std::to_string(value));
    if (IsIntegerConversion(field.conversion)) return PrintInteger(field, value);
    return PrintField(field, "", field.conversion, static_cast<double>(value));
}

std::string PrintValue(const ValueField& field, std::string_view text) {
    return PrintText(field, text);
}

template <class Value>
std::string FormatOneValue(std::string_view format, Value value) {
    std::string out;
    bool isShown = false;
    for (size_t at = 0; at < format.size();) {
        const char c = format[at++];
        if (c != '%') {
            out += c;
            continue;
        }
        if (at < format.size() && format[at] == '%') {
            out += '%';
            ++at;
            continue;
        }
        const ValueField field = isShown ? ValueField{} : ReadField(format, at);
        if (field.conversion) {
            out += PrintValue(field, value);
            isShown = true;
        } else {
            out += '%';
        }
    }
    return out;
}

}  // namespace

std::string FormatTextV(const char* format, va_list arguments) {
    const CNativeFormat native(format);
    std::array<char, 512> buffer;
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(buffer.data(), buffer.size(), native.Get(), arguments);
    std::string out;
    if (length >= static_cast<int>(buffer.size())) {
        out.resize(static_cast<size_t>(length) + 1);
        std::vsnprintf(out.data(), out.size(), native.Get(), again);
        out.pop_back();
    } else if (length > 0) {
        out.assign(buffer.data(), static_cast<size_t>(length));
    }
    va_end(again);
    return out;
}

std::string FormatText(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string out = FormatTextV(format, arguments);
    va_end(arguments);
    return out;
}

int FormatBufferV(char* buffer, size_t size, const char* format, va_list arguments) {
    if (size == 0) return -1;
    const CNativeFormat native(format);
    const int length = std::vsnprintf(buffer, size, native.Get(), arguments);
    if (length < 0) buffer[0] = '\0';
    return length >= 0 && static_cast<size_t>(length) < size ? length : -1;
}

int FormatBuffer(char* buffer, size_t size, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int length = FormatBufferV(buffer, size, format, arguments);
    va_end(arguments);
    return length;
}

std::string FormatValue(std::string_view format, double value) {
    return FormatOneValue(format, value);
}
std::string FormatValue(std::string_view format, int64_t value) {
    return FormatOneValue(format, value);
}
std::string FormatValue(std::string_view format, std::string_view text) {
    return FormatOneValue(format, text);
}

}  // namespace platform
