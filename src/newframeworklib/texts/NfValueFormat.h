#pragma once

#include <optional>
#include <string>
#include <string_view>

// The place for the value in a title such as "Gain: %.1f dB". Titles come from files and peers: they are data, never a
// format text for printf.
struct NfPlaceholder {
    size_t begin = 0, end = 0;
    char type = 0;        // f, i, d or s
    bool isBare = false;  // "%f": whoever shows the value chooses the decimals
};

std::optional<NfPlaceholder> FindPlaceholder(std::string_view title);
std::string WithoutEscapes(std::string_view title);  // "%%" becomes "%"

// A number in few characters: with this many decimals, or with 0 as three significant digits.
std::string ShortNumber(double value, int decimals);
