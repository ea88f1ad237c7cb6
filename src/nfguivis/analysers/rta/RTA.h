#pragma once

#include <complex>
#include <cstdint>
#include <span>
#include <vector>

#include "nfguivis/analysers/rta/RtaFilterBank.h"
#include "platform/signal/RealFft.h"

namespace nfgui {

// A real-time analyser: the RMS level of a signal in fractional-octave bands, so a full-scale sine reads -3 dB. The
// high bands are sums of the bins of a transform, the low ones come from filters. A frame takes 1024 new samples, or
// 512 in the light form for slow machines. One thread at a time.
class CRTA {
public:
    static constexpr int kMostAverages = 999;
    static constexpr float kSilenceDb = -200;

    CRTA(int resolution, int sampleRate, bool isLight = false);

    void SetAverages(int frames);                       // takes effect at once, on the frames that have passed
    void AddSamples(std::span<const int32_t> samples);  // 24 bits

    int GetBandCount() const { return bands_.GetCount(); }
    int64_t GetFrameCount() const { return frameCount_; }
    std::vector<float> GetLevels() const;  // dB

private:
    static constexpr int kHistoryFrames = kMostAverages + 1;

    void OnFrame();
    float AmplitudeFromBins(const EqBand& band) const;
    std::span<float> GetHistory(int64_t frame);

    const CEqBands bands_;
    const int fftOrder_;
    const double binWidth_;
    CRtaFilterBank filterBank_;

    platform::CRealFft fft_;
    std::vector<float> window_, samples_, windowed_;
    std::vector<std::complex<float>> spectrum_;
    size_t fill_ = 0;

    // The square roots of the amplitudes are averaged, which keeps a single loud frame from lingering.
    std::vector<float> history_;
    std::vector<double> sums_;
    int64_t frameCount_ = 0;
    int averages_ = 1;
};

}  // namespace nfgui
