#pragma once

#include <cstdint>
#include <vector>

#include "platform/signal/RealFft.h"

// Filters one channel in blocks of 2^order samples by overlap-save: feed a block, multiply by a kernel of the same
// order (see CFFT_Filter_Generator), fetch the block. Each block comes out at once; the only delay is the kernel's own.
class CFFT_Instance {
public:
    explicit CFFT_Instance(int order = 0);  // 0: SetOrder follows

    void SetOrder(int order);  // allocates, and clears the history
    int GetBlockLength() const { return block_; }

    void FeedInt(const int32_t* samples);
    void FeedFloat(const float* samples);

    // Without a spectrum or product the own buffers are meant; length 0 covers the whole spectrum.
    void Multiply(const float* kernel, const float* spectrum = nullptr, float* product = nullptr, int length = 0);

    void OutputInt(int32_t* samples, const float* product = nullptr);
    void OutputFloat(float* samples, const float* product = nullptr);

    void ClearHistory();

    int GetStoredSize() const { return 2 * block_; }
    int GetBufferLength() const { return 2 * block_ + 2; }
    const float* GetSpectrum() const { return spectrum_.data(); }  // a sine of amplitude 1 has bins of 0.5
    float* GetProductBuffer() { return product_.data(); }

    // --- Idle: no program switches these on ---
    // For spectra that are looked at rather than filtered: as FeedInt, with a window over the block and the one before.
    enum Window { kHamming, kHann, kHannSquared };
    void SetWindow(int kind);  // other kinds change nothing
    void FeedIntWindowed(const int32_t* samples);

private:
    void MakeRoom();  // the last block becomes the one before
    const float* Filter(const float* product);

    int block_ = 0;
    platform::CRealFft fft_{2};
    float scale_ = 0;          // 1 / (2 * block), a power of two and so exact
    std::vector<float> time_;  // previous and newest block, scaled
    std::vector<float> spectrum_, product_, result_;
    std::vector<float> window_;
};
