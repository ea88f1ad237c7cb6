#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Finds the peaks between the samples of one channel: interpolates by a whole factor and keeps the largest magnitude.
// It works on short blocks of its own, so a call of a few samples may bring nothing new.
class CTruePeak {
public:
    // 2^order interpolated samples make a block; the interpolation filter has as many taps and one more.
    void Init(int factor, int order);
    void Reset();  // in the middle of a signal: what comes from now on counts

    // The largest magnitude of the blocks completed in this call; the previous answer when there was none.
    int32_t Measure(const int32_t* samples, int count, int inputShift);

private:
    void FinishBlock();

    int block_ = 0;     // in samples
    int position_ = 0;  // of the next sample in the block
    // The filter's taps for the samples in between, four phases together: their first taps, their second taps ...
    std::vector<std::vector<float>> phaseGroups_;
    int tapsPerPhase_ = 0;
    std::vector<float> samples_;  // what the filter still needs, then the block
    size_t history_ = 0;
    int32_t peak_ = 0;
    bool isFresh_ = false;
    int skippedBlocks_ = 0;  // still to come
};
