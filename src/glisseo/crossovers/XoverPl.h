#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "glisseo/crossovers/XoverTemplate.h"
#include "glisseo/fft/FftFilterGenerator.h"
#include "glisseo/fft/FftInstance.h"

// Idle: the engine runs the low-latency crossover. Crossover of linear-phase filters: the bands have a constant delay
// and add up to the delayed input exactly. The owner gets the input in blocks of 1024 floats, which is what an FFT
// equaliser of that length needs.
class CXover_PL : public CXoverTemplate {
public:
    void Init(int maximumBlock) override;

    // The new bands begin with the next block of 1024. At rates other than 44100 and 48000 Hz this designs filters,
    // which takes a few ms.
    void SetBands(int count, int sampleRate) override;
    void NotifyCallback(int value) override;  // clears the history; the owner hears nothing
    void ProcessInt(const int32_t* input, int32_t* const* bands, int count) override;
    void ProcessFloat(float* input, float* const* bands, int count) override;
    void SetBandGain(int band, double gain) override;
    int GetLatency() const override;

private:
    static constexpr int kOrder = 10, kBlock = 1 << kOrder;

    using Block = std::array<float, kBlock>;
    using Kernels = std::array<FftKernel, kMaxBands - 1>;  // of all bands but the top one
    struct KernelSets;                                     // for every number of bands

    template <class Deliver>
    void Run(int count, const Deliver& deliver);
    void SplitBlock();

    std::shared_ptr<const KernelSets> ownSets_;
    const Kernels* kernels_ = nullptr;
    CFFT_Instance convolution_;
    int position_ = 0;  // in the block that is being collected
    Block input_{};
    std::array<float, kBlock / 2> delayedInput_{};
    std::array<Block, kMaxBands> ready_{};
    std::array<float, kMaxBands> gains_{};
};

// As the processing core uses it, whose equaliser works on the blocks above.
class CXover_PL_Core : public CXover_PL {};
