#pragma once

#include <cstdint>
#include <vector>

#include "platform/signal/RealFft.h"

class CFFT_Spectrum;

class CFFT_Spectrum_Callback {
public:
    virtual ~CFFT_Spectrum_Callback() = default;
    virtual void OnSpectrum(CFFT_Spectrum* spectrum) = 0;  // the result is valid until it returns
};

// Levels of a signal's spectrum, frame by frame. With the settings as they are, in thousandths of a dB, where a
// full-scale sine reads 76750 at 16 bits and 124915 at 24.
class CFFT_Spectrum {
public:
    void Init(int order);  // frames of 2^order samples
    void Feed(const int32_t* samples, int count);

    const int32_t* GetResult() const { return result_.data(); }
    int GetBinCount() const { return static_cast<int>(result_.size()); }

    float powerScale = 1;
    float levelScale = 10000;
    float levelOffset = 0;
    int32_t lowestLevel = INT32_MIN;
    bool overlap = false;  // a new frame every half frame
    CFFT_Spectrum_Callback* callback = nullptr;

private:
    void FinishFrame();

    platform::CRealFft fft_{2};
    std::vector<float> window_, samples_, spectrum_;
    std::vector<int32_t> result_;
    int fill_ = 0;
    int unreportedFrames_ = 0;
};
