#include "nfaudioout/files/PlanarSamples.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

// The bytes of a sample at the top of a word.
template <int kBytes>
int32_t LoadFullScale(const uint8_t* bytes) {
    uint32_t word = 0;
    for (int i = 0; i < kBytes; ++i) word |= uint32_t{bytes[i]} << (8 * (4 - kBytes + i));
    return static_cast<int32_t>(word);
}

template <int kBytes, class Convert>
void Spread(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames, Convert convert) {
    for (int c = 0; c < std::min(channels, planeCount); ++c) {
        for (int i = 0; i < frames; ++i) {
            planes[c][i] = convert(LoadFullScale<kBytes>(data + (int64_t{i} * channels + c) * kBytes));
        }
    }
}

auto ShiftTo(int targetBits) {
    return [shift = 32 - targetBits](int32_t word) { return word >> shift; };
}

}  // namespace

void Int16ToPlanar(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames,
                   int targetBits) {
    Spread<2>(data, planes, channels, planeCount, frames, ShiftTo(targetBits));
}

void Int24ToPlanar(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames,
                   int targetBits) {
    Spread<3>(data, planes, channels, planeCount, frames, ShiftTo(targetBits));
}

void Int32ToPlanar(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames,
                   int targetBits) {
    Spread<4>(data, planes, channels, planeCount, frames, ShiftTo(targetBits));
}

void Float32ToPlanar(const uint8_t* data, int32_t* const* planes, int channels, int planeCount, int frames,
                     int targetBits) {
    const double top = std::ldexp(1.0, targetBits - 1) - 1;
    const double scale = targetBits == 32 ? top + 1 : top;  // a word holds a float exactly
    Spread<4>(data, planes, channels, planeCount, frames, [=](int32_t word) {
        const auto value = std::bit_cast<float>(word);
        return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(value * scale, -top - 1, top));
    });
}

void ConvertToPlanar(const uint8_t* data, int32_t* const* planes, const SoundFormat& format, int planeCount, int frames,
                     int targetBits) {
    const auto convert = [&](auto function) {
        function(data, planes, format.channels, planeCount, frames, targetBits);
    };
    switch (format.GetSampleBytes()) {
        case 2:
            return convert(Int16ToPlanar);
        case 3:
            return convert(Int24ToPlanar);
        case 4:
            return convert(format.IsFloat() ? Float32ToPlanar : Int32ToPlanar);
        default:
            return;
    }
}

void PlanarToInt24(const int32_t* const* planes, uint8_t* out, int planeCount, int channelCount, int frames,
                   int shift) {
    for (int i = 0; i < frames; ++i) {
        for (int c = 0; c < channelCount; ++c) {
            const int64_t sample = c < planeCount ? planes[c][i] : 0;
            const int64_t limited =
                std::clamp<int64_t>(shift >= 0 ? sample << shift : sample >> -shift, -(1 << 23), (1 << 23) - 1);
            for (const int bit : {0, 8, 16}) *out++ = static_cast<uint8_t>(limited >> bit);
        }
    }
}

void FadePlanar(int32_t* const* planes, int channelCount, int frames, bool fadeOut) {
    constexpr int kGainBits = 12;
    for (int i = 0; i < frames; ++i) {
        const int64_t gain = (int64_t{fadeOut ? frames - i : i} << kGainBits) / frames;
        for (int c = 0; c < channelCount; ++c) planes[c][i] = static_cast<int32_t>(planes[c][i] * gain >> kGainBits);
    }
}
