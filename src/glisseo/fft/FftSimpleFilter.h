#pragma once

#include <vector>

#include "glisseo/fft/FftInstance.h"
#include "nfcommonlib/threads/Handover.h"

// Filters a few channels with one long FIR filter, in calls of any length. The delay never changes: 2^order samples are
// collected, and a symmetric kernel adds half as many.
class CFFT_SimpleFilter {
public:
    // The kernel is one of the same order and may go away afterwards.
    void Init(int order, int maximumBlock, int channels, const float* kernel, bool floatSamples);

    // From one other thread, while audio runs. Takes effect with the next whole block.
    void SetKernel(const float* kernel);

    // One buffer for each channel, of floats or 32-bit integers as Init was told; input and output may be the same.
    void Process(const void* const* in, void* const* out, int samples);

    int GetDelay() const { return block_ + block_ / 2; }

private:
    template <class Sample>
    struct Channel {
        std::vector<Sample> collected, filtered;
    };
    template <class Sample>
    void Run(std::vector<Channel<Sample>>& channels, const void* const* in, void* const* out, int samples);
    void FilterBlock();

    int block_ = 0;
    int position_ = 0;  // in the block that is being collected
    CHandover<std::vector<float>> kernel_;
    std::vector<CFFT_Instance> instances_;
    std::vector<Channel<int32_t>> intChannels_;  // one of the two is empty
    std::vector<Channel<float>> floatChannels_;
};
