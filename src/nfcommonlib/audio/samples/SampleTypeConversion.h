#pragma once

#include <cstddef>
#include <cstdint>

// How one audio sample is stored. Float types have full scale 1.0; Int24In32 is what integer audio travels as. The
// codes are stored in settings and sent to clients.
enum class SampleType : int32_t {
    None = 0,
    Int16 = 1,
    Int16In32 = 2,  // 32-bit word that holds a sign-extended 16-bit value
    Int24In32 = 3,  // the same with 24 bits
    Int32 = 4,
    Float32 = 5,
    Float64 = 6,
    UInt8 = 7,  // zero is 127
};

// Converts audio between sample types.
class CSampleTypeConversion {
public:
    static constexpr int kMaxChannels = 32;

    // Strides are in samples: 1 for a planar buffer, the channel count for an interleaved one. Without clip, values
    // beyond the range of the target wrap; only UInt8, and the top of Float32 to Int32, saturate. Integers are shifted,
    // floats truncated: no rounding, no dither. An unknown type converts nothing.
    static void Convert(const void* source, int sourceStride, SampleType sourceType, void* dest, int destStride,
                        SampleType destType, bool clip, int count);
    static int GetSampleSize(SampleType type);  // 0 for an unknown type
    static void* GetSamplePointer(void* interleaved, SampleType type, int channelCount, int frame, int channel);
    static const void* GetSamplePointer(const void* interleaved, SampleType type, int channelCount, int frame,
                                        int channel);
};
