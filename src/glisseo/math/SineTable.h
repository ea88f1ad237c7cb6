#pragma once

#include <array>
#include <cstdint>

// One cycle of sine and cosine, for oscillators whose phase is the upper half of a 32-bit word that wraps.
struct SineTable {
    static constexpr int kLength = 65536;
    std::array<float, kLength> sine, cosine;

    // Builds it when it is asked for first, which is nothing for an audio thread.
    static const SineTable& Get();
};
