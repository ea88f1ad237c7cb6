#pragma once

#include <bit>
#include <cstdint>

// Idle; the standard's <bit> is what runs. Bit operations on 32-bit words. Bit numbers count from the lowest and are
// taken modulo 32.

// Set bits among the lowest n; for n above 32 the word repeats.
constexpr int CountSetBits(uint32_t word, int n) {
    const uint32_t rest = (1u << (n & 31)) - 1;
    return std::popcount(word) * (n / 32) + std::popcount(word & rest);
}

constexpr int TestBit(uint32_t word, int n) {
    return static_cast<int>(word >> (n & 31) & 1);
}

// The bits from shift on, moved down; a width of 32 gives 0.
constexpr uint32_t ExtractBits(uint32_t word, int shift, int width) {
    return word >> (shift & 31) & ((1u << (width & 31)) - 1);
}

constexpr void SetBit(uint32_t& word, int n, bool on) {
    const uint32_t bit = 1u << (n & 31);
    word = on ? word | bit : word & ~bit;
}

// Number of the one set bit; -1 when there is none or more than one.
constexpr int BitIndex(uint32_t mask) {
    return std::has_single_bit(mask) ? std::countr_zero(mask) : -1;
}

// Smallest power of two that is not below n, for n up to 2^30.
constexpr int NextPowerOfTwo(int n) {
    return n <= 1 ? 1 : static_cast<int>(std::bit_ceil(static_cast<unsigned>(n)));
}

// One more than the doublings from 1 to n: 1 for n up to 1, 2 for 2, 3 for 3 and 4.
constexpr int BitsNeeded(int64_t n) {
    return n <= 1 ? 1 : 1 + static_cast<int>(std::bit_width(static_cast<uint64_t>(n - 1)));
}
