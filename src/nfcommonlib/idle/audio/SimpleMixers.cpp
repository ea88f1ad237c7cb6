#include "nfcommonlib/idle/audio/SimpleMixers.h"

#include <algorithm>
#include <atomic>

#include "nfcommonlib/audio/samples/SampleBuffers.h"
#include "nfcommonlib/audio/samples/SampleScale.h"

namespace {

constexpr float kFullScale16 = SampleFullScale(false), kFullScale24 = SampleFullScale(true), kFullScale32 = 0x1p31f;
constexpr int kDitherPositions = 131072;

// Each use starts somewhere else in the sequence. Unlike rand, that takes no lock.
class CDenormalNoise {
public:
    float Next() {
        state_ = static_cast<uint16_t>(25451U - 31691U * state_);
        return static_cast<float>((state_ & 0x7FFF) - 0x4000) * 0x1p-38f;
    }

private:
    static inline std::atomic<uint16_t> nextStart_{0};
    uint16_t state_ = nextStart_.fetch_add(40503, std::memory_order_relaxed);
};

// A random byte that depends on the position alone, as from a table.
int DitherByte(int position) {
    uint32_t hash = static_cast<uint32_t>(position) * 0x9E3779B1U;
    hash = (hash ^ hash >> 15) * 0x85EBCA6BU;
    return static_cast<int>((hash ^ hash >> 13) * 0xC2B2AE35U >> 24);
}

template <class Sample>
void ToFloat(float* dest, const Sample* source, int count, float fullScale) {
    CDenormalNoise noise;
    for (int i = 0; i < count; ++i) dest[i] = static_cast<float>(source[i]) / fullScale + noise.Next();
}

int16_t ClampToInt16(int64_t value) {
    return static_cast<int16_t>(std::clamp<int64_t>(value, INT16_MIN, INT16_MAX));
}

int16_t Narrow(int32_t value, CSimpleMixers::Narrowing narrowing) {
    using enum CSimpleMixers::Narrowing;
    if (narrowing == Clamped) return ClampToInt16(value);
    return static_cast<int16_t>(value >> (narrowing == From24Bits ? 8 : narrowing == HighHalf ? 16 : 0));
}

// From 2^23 on floats are whole numbers, and adding a half would round odd ones up.
int32_t Round(float value) {
    const bool isWhole = value >= 0x1p23f || value <= -0x1p23f;
    return SaturateToSample(isWhole ? value : value + (value < 0 ? -0.5f : 0.5f));
}

}  // namespace

void CSimpleMixers::AddOrCopy(int32_t* dest, const int32_t* source, int count, bool adds) {
    (adds ? AddInt32Buffer : CopyInt32)(dest, source, count);
}

void CSimpleMixers::Deinterleave(int16_t* left, int16_t* right, const int16_t* pairs, int count) {
    for (int i = 0; i < count; ++i) {
        left[i] = *pairs++;
        right[i] = *pairs++;
    }
}

void CSimpleMixers::ToInt16(int16_t* dest, const int32_t* source, int count, Narrowing narrowing) {
    for (int i = 0; i < count; ++i) dest[i] = Narrow(source[i], narrowing);
}

void CSimpleMixers::ToInt16Pairs(int16_t* pairs, const int32_t* left, const int32_t* right, int count,
                                 Narrowing narrowing) {
    for (int i = 0; i < count; ++i) {
        *pairs++ = Narrow(left[i], narrowing);
        *pairs++ = Narrow(right[i], narrowing);
    }
}

void CSimpleMixers::Int16ToFloat(float* dest, const int16_t* source, int count) {
    ToFloat(dest, source, count, kFullScale16);
}

void CSimpleMixers::Int16ToFloat(float* dest, const int32_t* source, int count) {
    ToFloat(dest, source, count, kFullScale16);
}

void CSimpleMixers::Int24ToFloat(float* dest, const int32_t* source, int count) {
    ToFloat(dest, source, count, kFullScale24);
}

void CSimpleMixers::Int32ToFloatInverted(float* dest, const int32_t* source, int count) {
    ToFloat(dest, source, count, -kFullScale32);
}

void CSimpleMixers::Int16PairsToFloat(float* left, float* right, const int16_t* pairs, int count) {
    CDenormalNoise noise;
    for (int i = 0; i < count; ++i, pairs += 2) {
        const float offset = noise.Next();
        left[i] = static_cast<float>(pairs[0]) / kFullScale16 + offset;
        right[i] = static_cast<float>(pairs[1]) / kFullScale16 + offset;
    }
}

void CSimpleMixers::Int24ToInterleavedFloat(float* dest, const int32_t* const* channels, int channelCount, int count) {
    CDenormalNoise noise;
    for (int i = 0; i < count; ++i) {
        for (int c = 0; c < channelCount; ++c)
            *dest++ = static_cast<float>(channels[c][i]) / kFullScale24 + noise.Next();
    }
}

int CSimpleMixers::Int24ToDitheredFloat(float* dest, const int32_t* const* channels, int channelCount, int count,
                                        int position) {
    for (int i = 0; i < count; ++i) {
        position = (position + 1) & (kDitherPositions - 1);
        const int64_t dither = 2 * DitherByte(position) - 128;
        for (int c = 0; c < channelCount; ++c) {
            *dest++ = static_cast<float>(ClampToInt16((channels[c][i] + dither) >> 8)) / kFullScale16;
        }
    }
    return position;
}

void CSimpleMixers::FloatToInt16(int16_t* dest, const float* source, int count) {
    for (int i = 0; i < count; ++i) dest[i] = ClampToInt16(Round(source[i] * kFullScale16));
}

void CSimpleMixers::FloatToInt16(int32_t* dest, const float* source, int count) {
    for (int i = 0; i < count; ++i) dest[i] = Round(source[i] * kFullScale16);
}

void CSimpleMixers::FloatToInt24(int32_t* dest, const float* source, int count) {
    for (int i = 0; i < count; ++i) dest[i] = Round(source[i] * kFullScale24);
}

void CSimpleMixers::FloatToScaled(int32_t* dest, const float* source, int count, float gain) {
    for (int i = 0; i < count; ++i) dest[i] = SaturateToSample(source[i] * (gain * 32767));
}

void CSimpleMixers::FloatToInt32Inverted(int32_t* dest, const float* source, int count) {
    for (int i = 0; i < count; ++i) dest[i] = SaturateToSample(source[i] * -kFullScale32);
}

void CSimpleMixers::CopyChannelsQ12(int32_t* const* dest, const int32_t* const* source, int channelCount, int count,
                                    int gain) {
    for (int c = 0; c < channelCount; ++c) {
        if (dest[c] != source[c]) CopyInt32(dest[c], source[c], count);
    }
    ScaleChannelsQ12(dest, channelCount, count, gain);
}

void CSimpleMixers::ShiftChannels(int32_t* const* channels, int channelCount, int count, int shift) {
    for (int c = 0; c < channelCount; ++c) Set(channels[c], channels[c], count, shift);
}

void CSimpleMixers::ZeroChannels(int32_t* const* channels, int channelCount, int count) {
    for (int c = 0; c < channelCount; ++c) std::fill_n(channels[c], count, 0);
}
