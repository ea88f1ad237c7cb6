#pragma once

#include <algorithm>
#include <cstdint>

// Colours are 32-bit words 0xAARRGGBB.

constexpr uint32_t RgbFromBytes(uint8_t red, uint8_t green, uint8_t blue) {
    return uint32_t{red} << 16 | uint32_t{green} << 8 | blue;
}

constexpr uint32_t SwapRedBlue(uint32_t colour) {
    return (colour & 0xFF00FF00) | (colour >> 16 & 0xFF) | (colour & 0xFF) << 16;
}

// b for x = 0, a for x = 1; without alpha.
constexpr uint32_t BlendColours(uint32_t a, uint32_t b, float x) {
    uint32_t out = 0;
    for (const int shift : {0, 8, 16}) {
        const auto from = static_cast<float>(b >> shift & 0xFF), to = static_cast<float>(a >> shift & 0xFF);
        out |= static_cast<uint32_t>(std::clamp(from * (1 - x) + to * x, 0.0f, 255.0f)) << shift;
    }
    return out;
}

// Dims or brightens; alpha becomes 0.
constexpr uint32_t ScaleRgbColour(uint32_t colour, float factor) {
    uint32_t out = 0;
    for (const int shift : {0, 8, 16})
        out |= static_cast<uint32_t>(std::clamp(static_cast<float>(colour >> shift & 0xFF) * factor, 0.0f, 255.0f))
               << shift;
    return out;
}
