#pragma once

#include <array>
#include <span>
#include <vector>

#include "glisseo/fft/FftFilterGenerator.h"
#include "glisseo/fft/FftInstance.h"
#include "glisseo/filters/MultiBiquad.h"
#include "nfguivis/analysers/rta/EqBands.h"

namespace nfgui {

// One low band: a band-pass, and the smoothed mean square behind it.
class CRTA_IIR_Band {
public:
    CRTA_IIR_Band(const CMultiBiquad& bandPass, int integrationLength)
        : bandPass_(bandPass), integrationLength_(integrationLength) {}

    void Process(std::span<const float> samples);
    float GetAmplitude() const;  // RMS

private:
    CMultiBiquad bandPass_;
    int integrationLength_;
    std::vector<float> filtered_;
    float squareSum_ = 0;
    int squareCount_ = 0;
    std::array<float, 4> smoothed_{};
};

// The bands that are too narrow for the bins of a transform. Each runs at the lowest of four rates that holds it, an
// eighth to a sixty-fourth of the signal's.
class CRtaFilterBank {
public:
    // Blocks have 2^blockOrder samples. A light bank has filters of lower order.
    CRtaFilterBank(const CEqBands& bands, int bandCount, int sampleRate, int blockOrder, bool isLight);

    void Process(const float* block);
    int GetBandCount() const { return static_cast<int>(bands_.size()); }
    float GetAmplitude(int band) const { return bands_[band].GetAmplitude(); }

private:
    static constexpr int kFirstDecimation = 8;
    struct Stream {
        CMultiBiquad lowPass;  // at the rate of the first stream, which needs none
        std::vector<float> samples;
    };

    CFFT_Instance antiAlias_;
    FftKernel antiAliasKernel_;
    std::vector<float> filtered_;
    std::array<Stream, 4> streams_;  // each at half the rate of the one before
    std::vector<CRTA_IIR_Band> bands_;
    std::vector<size_t> streamOfBand_;
};

}  // namespace nfgui
