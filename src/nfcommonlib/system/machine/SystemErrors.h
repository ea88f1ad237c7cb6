#pragma once

#include <cstdint>
#include <string>

// Text of an error number as logs and peers expect it: ends in "\r". "NULL" for unknown numbers.
std::string FormatSystemError(int code);

// --- Idle: no program switches these on ---

// Set-up errors of drivers have a second form in which their texts are found.
constexpr uint32_t SetupApiErrorToHResult(uint32_t code) {
    return code >= 0xE0000000 ? 0x800F0000 | (code & 0xFFFF) : code;
}
