#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>

// Fields of files and wires with the lowest byte first. The caller has checked that they lie inside the bytes.

template <std::integral Field>
constexpr Field ReadLittleEndian(std::span<const uint8_t> bytes, size_t offset) {
    uint64_t value = 0;
    for (size_t i = 0; i < sizeof(Field); ++i) value |= uint64_t{bytes[offset + i]} << 8 * i;
    return static_cast<Field>(value);
}

template <std::integral Field>
constexpr void WriteLittleEndian(std::span<uint8_t> bytes, size_t offset, Field value) {
    for (size_t i = 0; i < sizeof(Field); ++i) bytes[offset + i] = static_cast<uint8_t>(value >> 8 * i);
}
