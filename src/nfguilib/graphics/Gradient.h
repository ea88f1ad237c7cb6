#pragma once

#include <array>
#include <functional>
#include <span>

#include "nfguilib/graphics/MonoBuffer.h"

namespace nfgui {

// Light at the top and at the bottom of something; CMonoBuffer::kUnity leaves a colour as it is.
struct Ramp {
    int from = CMonoBuffer::kUnity;
    int to = CMonoBuffer::kUnity;

    constexpr Ramp Scaled(double top, double bottom) const {
        return {static_cast<int>(from * top), static_cast<int>(to * bottom)};
    }
    constexpr Ramp Scaled(double factor) const { return Scaled(factor, factor); }
};

// The sheen on a surface: a profile of light, laid over an area along a slanted line.
class CGradient {
public:
    static constexpr float kUsualSlant = 0.1f;

    // A soft highlight in the middle.
    CGradient() { SetSine(1, 0.7f, 0, 0); }
    explicit CGradient(Ramp ramp, bool mirrored = false) { SetRamp(ramp, mirrored); }

    // Frequency 1 is half a wave over the profile; amplitude 1 swings from a half to one and a half.
    void SetSine(float frequency, float amplitude, float phase, int offset);
    void SetRamp(Ramp ramp, bool mirrored = false);  // mirrored: there and back

    // The map of an area whose centre lies in the middle of the profile. The factors say how much of the profile passes
    // over its height and over its width; beyond its ends the profile stays level.
    [[nodiscard]] CMonoBuffer Build(Size size, float down = 1, float across = kUsualSlant) const;
    // The same row by row, for an area so large that its map would crowd the cache.
    void ForEachRow(Size size, float down, float across,
                    const std::function<void(int y, std::span<const int16_t> light)>& take) const;

    // Multiplies the colours of an area by the map that is built for it.
    void Shade(CBitmapDC& bitmap, const Rect& area, float down = 1, float across = kUsualSlant) const;

private:
    static constexpr int kLength = 1024;

    std::array<int16_t, kLength> profile_;
};

inline void ShadeWithRamp(CBitmapDC& bitmap, Ramp ramp) {
    CGradient(ramp).Shade(bitmap, bitmap.GetRect());
}

}  // namespace nfgui
