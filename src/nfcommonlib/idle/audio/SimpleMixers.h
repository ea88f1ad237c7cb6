#pragma once

#include <cstdint>

// Idle; SampleTypeConversion.h and SampleBuffers.h (audio/samples) are what runs. Block routines between the sample
// formats and layouts of audio. They keep no state and are fit for audio threads.
// Gains, clamps and quads of 32-bit words are in SampleBuffers.h.
//
// Counts are samples for each channel. "Pairs" are two interleaved channels. A shift goes left when it is positive and
// right, arithmetically, when it is negative. Sums and left shifts wrap.
class CSimpleMixers {
public:
    // --- Into 32-bit words, from int16_t or int32_t ------------------------------------------------------------------
    template <class Sample>
    static void Set(int32_t* dest, const Sample* source, int count, int shift = 0) {
        for (int i = 0; i < count; ++i) dest[i] = Shifted(source[i], shift);
    }
    template <class Sample>
    static void SetFromPairs(int32_t* left, int32_t* right, const Sample* pairs, int count, int shift = 0) {
        for (int i = 0; i < count; ++i, pairs += 2) {
            left[i] = Shifted(pairs[0], shift);
            right[i] = Shifted(pairs[1], shift);
        }
    }
    template <class Sample>
    static void Add(int32_t* dest, const Sample* source, int count, int shift = 0) {
        for (int i = 0; i < count; ++i) dest[i] = Sum(dest[i], Shifted(source[i], shift));
    }
    template <class Sample>
    static void AddFromPairs(int32_t* left, int32_t* right, const Sample* pairs, int count, int shift = 0) {
        for (int i = 0; i < count; ++i, pairs += 2) {
            left[i] = Sum(left[i], Shifted(pairs[0], shift));
            right[i] = Sum(right[i], Shifted(pairs[1], shift));
        }
    }
    static void AddOrCopy(int32_t* dest, const int32_t* source, int count, bool adds);

    // --- Layouts -----------------------------------------------------------------------------------------------------
    template <class Sample>
    static void Interleave(Sample* pairs, const Sample* left, const Sample* right, int count) {
        for (int i = 0; i < count; ++i) {
            *pairs++ = left[i];
            *pairs++ = right[i];
        }
    }
    static void Deinterleave(int16_t* left, int16_t* right, const int16_t* pairs, int count);

    // --- To 16 bits --------------------------------------------------------------------------------------------------
    enum class Narrowing { From24Bits, LowHalf, HighHalf, Clamped };
    static void ToInt16(int16_t* dest, const int32_t* source, int count, Narrowing narrowing);
    static void ToInt16Pairs(int16_t* pairs, const int32_t* left, const int32_t* right, int count, Narrowing narrowing);

    // --- To floats of full scale 1, with noise below 6e-8 that keeps filters away from denormals ---------------------
    static void Int16ToFloat(float* dest, const int16_t* source, int count);
    static void Int16ToFloat(float* dest, const int32_t* source, int count);
    static void Int24ToFloat(float* dest, const int32_t* source, int count);
    static void Int32ToFloatInverted(float* dest, const int32_t* source, int count);
    static void Int16PairsToFloat(float* left, float* right, const int16_t* pairs, int count);
    static void Int24ToInterleavedFloat(float* dest, const int32_t* const* channels, int channelCount, int count);
    // Without that noise, but in dithered steps of 16 bits. Returns the position for the next call.
    [[nodiscard]] static int Int24ToDitheredFloat(float* dest, const int32_t* const* channels, int channelCount,
                                                  int count, int position);

    // --- From floats: rounded, and no further than the type of dest reaches ------------------------------------------
    static void FloatToInt16(int16_t* dest, const float* source, int count);
    static void FloatToInt16(int32_t* dest, const float* source, int count);
    static void FloatToInt24(int32_t* dest, const float* source, int count);
    // These two drop the fraction.
    static void FloatToScaled(int32_t* dest, const float* source, int count, float gain);  // times gain x 32767
    static void FloatToInt32Inverted(int32_t* dest, const float* source, int count);

    // --- One array for each channel ----------------------------------------------------------------------------------
    static void CopyChannelsQ12(int32_t* const* dest, const int32_t* const* source, int channelCount, int count,
                                int gain);  // 4096 is unity
    static void ShiftChannels(int32_t* const* channels, int channelCount, int count, int shift);
    static void ZeroChannels(int32_t* const* channels, int channelCount, int count);

private:
    static int32_t Shifted(int32_t value, int shift) { return shift >= 0 ? value << shift : value >> -shift; }
    static int32_t Sum(int32_t a, int32_t b) { return static_cast<int32_t>(int64_t{a} + b); }
};
