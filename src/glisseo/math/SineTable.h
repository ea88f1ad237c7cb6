#pragma once

#include <array>
#include <cstdint>

// One cycle of sine and cosine, for oscillators whose phase is the upper half of a 32-bit word that wraps.
struct SineTable {
    static constexpr int kLength = 65536;
    std::array<float, kLength> sine, cosine;

    // The first call builds the table, and must not be made on an audio thread.
    static const SineTable& Get();
};
