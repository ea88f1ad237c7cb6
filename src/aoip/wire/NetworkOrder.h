#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// Fields of packets, most significant byte first. The caller has checked that they lie inside.

namespace aoip {

using Bytes = std::span<const uint8_t>;

inline constexpr size_t kMaxDatagramBytes = 1500;

template <class Unsigned>
constexpr Unsigned ReadField(Bytes packet, size_t offset) {
    uint64_t value = 0;
    for (size_t i = 0; i < sizeof(Unsigned); ++i) value = value << 8 | packet[offset + i];
    return static_cast<Unsigned>(value);
}

template <class Unsigned>
constexpr void WriteField(std::span<uint8_t> packet, size_t offset, uint64_t value) {
    for (size_t i = sizeof(Unsigned); i-- > 0; value >>= 8) packet[offset + i] = static_cast<uint8_t>(value);
}

}  // namespace aoip
