#pragma once

#include <cstddef>
#include <vector>

#include "nfcommonlib/audio/samples/SampleTypeConversion.h"

class CInterleavedConversion;

// Receives audio block by block, one buffer for each channel, and may change it in place.
class IProcessBlockCallback {
public:
    virtual void OnBlock(void* const* channels, int frames, int& channelCount, int userValue, bool& skipWriteBack) = 0;
    virtual void OnBlockDone(CInterleavedConversion& /*conversion*/, void* const* /*channels*/, int /*frames*/,
                             int& /*channelCount*/, int /*userValue*/, bool& /*skipWriteBack*/) {}

protected:
    ~IProcessBlockCallback() = default;
};

// Idle. Runs a callback over an interleaved buffer of any type, in blocks of the type and length that it wants.
class CInterleavedConversion : public CSampleTypeConversion {
public:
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
