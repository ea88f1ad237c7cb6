#pragma once

#include <cstdint>
#include <span>

// Idle. A CRC-32 that stands inside the buffer that it protects, and covers all but its own field.

enum CrcResult : int {
    kCrcOk = 0,
    kCrcWrong = -1,  // of a check; from writing: fewer than 8 digits
    kCrcTooManyDigits = -2,
    kCrcFieldOutside = -3,
};

// As 8 to 99 capital hexadecimal digits, with zeros in front. The position counts from 1.
[[nodiscard]] CrcResult WriteCrcHex(std::span<uint8_t> buffer, int position, int digits);
[[nodiscard]] CrcResult CheckCrcHex(std::span<const uint8_t> buffer, int position, int digits);

// As four bytes, the lowest first. The offset counts from 0.
[[nodiscard]] CrcResult WriteCrcBytes(std::span<uint8_t> buffer, int offset);
[[nodiscard]] CrcResult CheckCrcBytes(std::span<const uint8_t> buffer, int offset);
