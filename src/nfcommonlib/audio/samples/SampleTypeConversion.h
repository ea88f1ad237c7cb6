#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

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

class CSampleTypeConversion;

// Receives audio block by block, one buffer for each channel, and may change it in place.
class IProcessBlockCallback {
public:
    virtual void OnBlock(void* const* channels, int frames, int& channelCount, int userValue, bool& skipWriteBack) = 0;
    virtual void OnBlockDone(CSampleTypeConversion& /*conversion*/, void* const* /*channels*/, int /*frames*/,
                             int& /*channelCount*/, int /*userValue*/, bool& /*skipWriteBack*/) {}

protected:
    ~IProcessBlockCallback() = default;
};

// Converts audio between sample types, and runs a callback over an interleaved buffer of any type in blocks that the
// callback gets in the type and length it wants.
class CSampleTypeConversion {
public:
    static constexpr int kMaxChannels = 32;

    // Strides are in samples: 1 for a planar buffer, the channel count for an interleaved one. Without clip, values
    // beyond the range of the target wrap. Integers are shifted, floats truncated: no rounding, no dither. An unknown
    // type converts nothing.
    static void Convert(const void* source, int sourceStride, SampleType sourceType, void* dest, int destStride,
                        SampleType destType, bool clip, int count);
    static int GetSampleSize(SampleType type);  // 0 for an unknown type
    static void* GetSamplePointer(void* interleaved, SampleType type, int channelCount, int frame, int channel);
    static const void* GetSamplePointer(const void* interleaved, SampleType type, int channelCount, int frame,
                                        int channel);

    struct Configuration {
        SampleType processingType = SampleType::None;
        SampleType writeBackType = SampleType::None;  // what the callback leaves; None: the processing type
        int fixedBlockLength = 1;                     // equal to the maximum: only whole multiples are processed
        int maxBlockLength = 1024;
        int extraLength = 0;  // room behind each channel's block
        int channelCount = 0;
        bool clip = false;  // on the way back
    };
    void Setup(const Configuration& configuration, IProcessBlockCallback* callback);
    void SetWriteBackDisabled(bool disabled) { writeBackDisabled_ = disabled; }

    // Refuses (and processes nothing) when the buffers of the set-up don't fit.
    void ProcessInterleaved(void* buffer, int channelCount, SampleType type, int frames, int userValue);
    int GetBlocksProcessed() const { return blocksProcessed_; }  // of the last call

private:
    Configuration configuration_;
    IProcessBlockCallback* callback_ = nullptr;
    std::vector<std::vector<std::byte>> buffers_;
    std::vector<void*> channels_;
    int blocksProcessed_ = 1;
    bool writeBackDisabled_ = false;
};
