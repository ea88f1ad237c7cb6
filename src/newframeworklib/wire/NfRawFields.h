#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <type_traits>

#include "nfcommonlib/data/encodings/Serialize.h"

// Numbers without a tag inside the serialised forms: little-endian, each as wide as its type (1, 2 or 4 bytes).

template <class Number>
using NfRawBits =
    std::conditional_t<sizeof(Number) == 1, uint8_t, std::conditional_t<sizeof(Number) == 2, uint16_t, uint32_t>>;

template <class... Numbers>
void NfAppendRaw(CSerialize& out, Numbers... numbers) {
    const auto append = [&out]<class Number>(Number number) {
        const uint32_t bits = std::bit_cast<NfRawBits<Number>>(number);
        const uint8_t bytes[] = {static_cast<uint8_t>(bits), static_cast<uint8_t>(bits >> 8),
                                 static_cast<uint8_t>(bits >> 16), static_cast<uint8_t>(bits >> 24)};
        out.AppendBytes(bytes, sizeof(Number));
    };
    (append(numbers), ...);
}

// Takes them from the front of the bytes; false, and nothing is taken, when there are too few.
template <class... Numbers>
[[nodiscard]] bool NfTakeRaw(std::span<const uint8_t>& bytes, Numbers&... numbers) {
    if (bytes.size() < (sizeof(Numbers) + ...)) return false;
    const auto take = [&bytes]<class Number>(Number& number) {
        uint32_t bits = 0;
        for (size_t i = 0; i < sizeof(Number); ++i) bits |= uint32_t{bytes[i]} << (8 * i);
        number = std::bit_cast<Number>(static_cast<NfRawBits<Number>>(bits));
        bytes = bytes.subspan(sizeof(Number));
    };
    (take(numbers), ...);
    return true;
}
