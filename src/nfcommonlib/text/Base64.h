#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Bytes as printable text for values of settings and preset files: base64 with "*" and "-" as the last two characters
// and "[" as the padding, so that a value never holds "=", "+" or "/".

std::string EncodeBase64(std::span<const uint8_t> data, char padding = '[');

// Reading ends at the first padding character. Foreign characters count as 0; a last group without padding is dropped.
std::vector<uint8_t> DecodeBase64(std::string_view text, char padding = '[');

// --- Idle: no program switches these on ---

constexpr size_t Base64EncodedLength(size_t bytes) {
    return (bytes + 2) / 3 * 4;
}
