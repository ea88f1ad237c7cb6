#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "glisseo/crossovers/XoverTemplate.h"
#include "glisseo/filters/NewBiquad.h"

// Crossover of plain recursive filters: a second-order low-pass, fourth-order band-passes and a second-order high-pass,
// whose edges and gains are chosen so that the bands nearly add up to the input, within about 1 dB. The signs of the
// bands alternate.
class CXover_LowLatency : public CXoverTemplate {
public:
    void Init(int maximumBlock) override;  // allocates; 5 bands at 44100 Hz
    void Uninit() override;
    void SetBands(int count, int sampleRate) override;
    void NotifyCallback(int value) override;
    void ProcessInt(const int32_t* input, int32_t* const* bands, int count) override;
    void ProcessFloat(float* input, float* const* bands, int count) override;
    void SetBandGain(int band, double gain) override;
    int GetLatency() const override;

private:
    void AddNoise(float* samples, int count);

    std::array<CNewBiquad, kMaxBands> filters_;
    std::vector<float> work_;
    std::array<std::vector<float>, kMaxBands> bandBuffers_;
    uint32_t noise_ = 0;
    // The top band comes a little later than the others: one sample at 44.1 and 48 kHz.
    std::array<float, 4> heldTopSamples_{};
    int topDelay_ = 1;
    int topPosition_ = 0;
};
