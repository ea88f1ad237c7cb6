#pragma once

#include <cstdint>
#include <vector>

#include "glisseo/fft/FftFilterGenerator.h"
#include "glisseo/fft/FftSimpleFilter.h"

// How to get from one rate to another that is two or four times as high or as low.
struct CNfPbAudioSRC_Design {
    FftKernel kernel;
    int shift = 0;                 // above 0: up, by this power of two
    int order = 0;                 // of the filter
    int fromRate = 0, toRate = 0;  // Hz
};

// The converters between 1, 2 and 4 times a base rate of 44.1 or 48 kHz.
class CNfPbAudioSRC {
public:
    void Init(int rateHz);  // of the device; gives the base rate
    void Clear() { designs_.clear(); }

    // Factors are powers of two. Null for equal ones and those that there is no converter for.
    const CNfPbAudioSRC_Design* GetConverter(int fromFactor, int toFactor) const;

private:
    std::vector<CNfPbAudioSRC_Design> designs_;
};

// Converts one channel in place, on the audio thread. A channel that carries nothing but zeros costs next to nothing.
class CNfPbAudioASIO_SRC {
public:
    CNfPbAudioASIO_SRC(int maxSamples, const CNfPbAudioSRC_Design& design);

    // Samples are counted at the higher of the two rates, and both buffers have room for them.
    void Process(int32_t* buffer, int samples, int32_t* scratch);

private:
    bool StaysSilent(const int32_t* buffer, int samples);
    void Filter(const int32_t* in, int32_t* out, int samples);

    const int shift_;
    const int drainSamples_;  // of silence, after which the filter holds nothing else
    int silentSamples_ = 0;
    CFFT_SimpleFilter filter_;
};
