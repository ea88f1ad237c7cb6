#pragma once

#include <cstdint>

// Arithmetic on one pixel. Products work on two channels at once, which also vectorises well.
namespace nfdraw {

// 0xAARRGGBB; in memory blue, green, red, alpha.
using Pixel = uint32_t;

constexpr Pixel kAlphaMask = 0xFF000000;
constexpr Pixel kColourMask = 0x00FFFFFF;

// Factors for colour and alpha count in 1/256.
constexpr int kFullLevel = 256;

constexpr int AlphaOf(Pixel pixel) {
    return static_cast<int>(pixel >> 24);
}
constexpr int RedOf(Pixel pixel) {
    return static_cast<int>(pixel >> 16 & 0xFF);
}
constexpr int GreenOf(Pixel pixel) {
    return static_cast<int>(pixel >> 8 & 0xFF);
}
constexpr int BlueOf(Pixel pixel) {
    return static_cast<int>(pixel & 0xFF);
}

constexpr Pixel SaturatedByte(int value) {
    return static_cast<Pixel>(value < 0 ? 0 : value > 255 ? 255 : value);
}

// Each channel is limited to 0..255.
constexpr Pixel MakePixel(int alpha, int red, int green, int blue) {
    return SaturatedByte(alpha) << 24 | SaturatedByte(red) << 16 | SaturatedByte(green) << 8 | SaturatedByte(blue);
}

constexpr Pixel WithAlpha(Pixel pixel, int alpha) {
    return (pixel & kColourMask) | SaturatedByte(alpha) << 24;
}

// All four channels times level / 255, rounded.
constexpr Pixel Faded(Pixel pixel, int level) {
    const auto fadePair = [level](uint32_t pair) {
        const uint32_t product = pair * static_cast<uint32_t>(level) + 0x00800080;
        return (product + (product >> 8 & 0x00FF00FF)) >> 8 & 0x00FF00FF;
    };
    return fadePair(pixel & 0x00FF00FF) | fadePair(pixel >> 8 & 0x00FF00FF) << 8;
}

constexpr Pixel SaturatedSum(Pixel a, Pixel b) {
    const auto addPair = [](uint32_t first, uint32_t second) {
        const uint32_t sum = (first & 0x00FF00FF) + (second & 0x00FF00FF);
        return (sum | (0x01000100 - (sum >> 8 & 0x00010001))) & 0x00FF00FF;
    };
    return addPair(a, b) | addPair(a >> 8, b >> 8) << 8;
}

constexpr Pixel Premultiplied(Pixel pixel) {
    const int alpha = AlphaOf(pixel);
    return MakePixel(alpha, RedOf(pixel) * alpha / 255, GreenOf(pixel) * alpha / 255, BlueOf(pixel) * alpha / 255);
}

// A premultiplied pixel over another.
constexpr Pixel Over(Pixel top, Pixel bottom) {
    return SaturatedSum(top, Faded(bottom, 255 - AlphaOf(top)));
}

// The bottom pixel moved towards the colour by coverage / 255; its alpha stays.
constexpr Pixel Mixed(Pixel colour, Pixel bottom, int coverage) {
    return (SaturatedSum(Faded(colour, coverage), Faded(bottom, 255 - coverage)) & kColourMask) | (bottom & kAlphaMask);
}

}  // namespace nfdraw
