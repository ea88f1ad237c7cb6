#include "nfprocbase/audio/asio/ASIOSampleConversion.h"

#include <algorithm>

using platform::SoundSampleType;

namespace {

constexpr int kGainShift = 15;
constexpr int kRampShift = 11;  // 1/2048 of the way with every sample

// 32-bit words to the channel's scale, at a gain other than unity. The noise spans one step of the channel's scale.
template <class ToFullScale>
void ConvertDithered(const int32_t* source, int32_t* dest, int count, ChannelScale scale, int gain, uint32_t noise,
                     ToFullScale toFullScale) {
    constexpr int kHeadroom = 2;  // bits, for the noise on top
    constexpr int kRounding = 512;
    const int scaleShift = (scale == ChannelScale::Bits16 ? 16 : 8) - kHeadroom;
    const int noiseShift = scale == ChannelScale::Bits16 ? 8 : 16;
    for (int i = 0; i < count; ++i) {
        const auto dither = static_cast<int32_t>(((noise & 0xFFFF) * 63) >> noiseShift);
        noise = noise * 196314165 + 907633515;
        const int32_t x = ((toFullScale(source[i]) >> kHeadroom) + kRounding + dither) >> scaleShift;
        dest[i] = static_cast<int32_t>((int64_t{x} * gain) >> kGainShift);
    }
}

template <class Word, class Convert>
void ConvertEach(const void* source, void* dest, int count, Convert convert) {
    const auto* const from = static_cast<const Word*>(source);
    auto* const to = static_cast<decltype(convert(Word{}))*>(dest);
    for (int i = 0; i < count; ++i) to[i] = convert(from[i]);
}

int32_t FullScaleOf24(int32_t x) {
    return static_cast<int32_t>(static_cast<uint32_t>(x) << 8);
}

// Bits by which a driver's type is finer than the channel's scale; negative when it's coarser.
int GetExtraBits(SoundSampleType type, ChannelScale scale) {
    const int bits = type == SoundSampleType::Int16 ? 16 : type == SoundSampleType::Int32With24 ? 24 : 32;
    return bits - (scale == ChannelScale::Bits16 ? 16 : 24);
}

template <class Sample>
void CopyOutput(const int32_t* source, Sample* dest, int count, int limit, int extraBits) {
    for (int i = 0; i < count; ++i) {
        const int32_t x = std::clamp(source[i], -limit, limit - 1);
        dest[i] = static_cast<Sample>(extraBits >= 0 ? x * (1 << extraBits) : x >> -extraBits);
    }
}

template <class Sample>
void RampOutput(const int32_t* source, Sample* dest, int count, int limit, int extraBits, int gain, int32_t& state) {
    constexpr int kUnityBits = 30;  // of the state
    // 16-bit samples take one bit less of the gain.
    constexpr int kUnusedBits = sizeof(Sample) == 2 ? 15 : 14;
    const int shift = kUnityBits - kUnusedBits - extraBits;
    const int32_t target = gain << kGainShift;
    for (int i = 0; i < count; ++i) {
        state += (target - state) >> kRampShift;
        const int64_t x = std::clamp(source[i], -limit, limit - 1);
        dest[i] = static_cast<Sample>(((state >> kUnusedBits) * x) >> shift);
    }
}

template <class Sample>
void ConvertOutput(const int32_t* source, Sample* dest, int count, int limit, int extraBits, int gain, int32_t& state) {
    if (gain >= kUnityChannelGain - 1 && (state >> kGainShift) >= gain - 1) {
        CopyOutput(source, dest, count, limit, extraBits);
    } else {
        RampOutput(source, dest, count, limit, extraBits, gain, state);
    }
}

}  // namespace

void ConvertDriverInput(SoundSampleType type, const void* source, int32_t* dest, int count, ChannelScale scale,
                        int gain, uint32_t ditherSeed) {
    const auto* const words = static_cast<const int32_t*>(source);
    const int shift = scale == ChannelScale::Bits16 ? 16 : 8;
    if (type == SoundSampleType::Int16) {
        ConvertEach<int16_t>(source, dest, count, [gain, shift](int16_t x) {
            return static_cast<int32_t>((int64_t{x} * gain) >> (shift - 1));
        });
    } else if (type == SoundSampleType::Int32With24) {
        if (gain != kUnityChannelGain) {
            return ConvertDithered(words, dest, count, scale, gain, ditherSeed, FullScaleOf24);
        }
        ConvertEach<int32_t>(source, dest, count, [shift](int32_t x) { return FullScaleOf24(x) >> shift; });
    } else {
        if (gain != kUnityChannelGain) {
            return ConvertDithered(words, dest, count, scale, gain, ditherSeed, [](int32_t x) { return x; });
        }
        ConvertEach<int32_t>(source, dest, count, [shift](int32_t x) { return x >> shift; });
    }
}

void ConvertDriverOutput(SoundSampleType type, const int32_t* source, void* dest, int count, ChannelScale scale,
                         int gain, int32_t& rampState) {
    const int limit = scale == ChannelScale::Bits16 ? 1 << 15 : 1 << 23;
    const int extraBits = GetExtraBits(type, scale);
    const int usedGain = std::clamp(gain, 0, kUnityChannelGain);
    if (type == SoundSampleType::Int16) {
        ConvertOutput(source, static_cast<int16_t*>(dest), count, limit, extraBits, usedGain, rampState);
    } else {
        ConvertOutput(source, static_cast<int32_t*>(dest), count, limit, extraBits, usedGain, rampState);
    }
}
