#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "glisseo/crossovers/XoverTemplate.h"
#include "glisseo/filters/BiquadCascade.h"

// Splits off the bass at 120 Hz, fourth-order Linkwitz-Riley: both bands together have a flat level, and no delay.
class CUtilityCrossover1 : public CXoverTemplate {
public:
    void SetBlockLength(int maximumBlock) { Init(maximumBlock); }
    void SetRate(int sampleRate, int mode);  // there is one mode, 2

    // The bands are the low and the high one. In and one of them may be the same.
    void Split(const int32_t* in, const std::array<int32_t*, 2>& bands, int count) {
        ProcessInt(in, bands.data(), count);
    }

    void Init(int maximumBlock) override;
    void SetBands(int count, int sampleRate) override;  // always two
    void NotifyCallback(int /*value*/) override {}
    void ProcessInt(const int32_t* input, int32_t* const* bands, int count) override;
    void ProcessFloat(float* input, float* const* bands, int count) override;
    void SetBandGain(int band, double gain) override;
    int GetLatency() const override { return 0; }

private:
    std::array<CBiquadCascade, 2> filters_;
    std::array<float, 2> gains_ = {1, 1};
    std::array<std::vector<float>, 3> work_;
};
