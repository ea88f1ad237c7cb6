#include "stereogen/idle/modules/Loudness2.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/buffers/ScratchPool.h"

namespace {

constexpr int kFloatsPerBin = 4;
constexpr float kLargestRaise = 3;

float power(const float* bins, int k) {
    const float* const bin = bins + kFloatsPerBin * k;
    return bin[0] * bin[0] + bin[1] * bin[1];
}

}  // namespace

void Loudness2::compStep(ScratchSet& scratch, ScratchPool& pool, const std::complex<float>* processed,
                         const std::complex<float>* reference, std::complex<float>* out) {
    BindScratch(scratch);
    const ScratchBuffer spectrum(pool, "Loudness2::compStep"), reference_spectrum(pool, "Loudness2::compStepi2");
    if (!spectrum || !reference_spectrum) {
        if (out != processed) std::copy_n(processed, fft_size, out);
        return;
    }
    ForwardFftStereo(spectrum.get(), fft_order, processed);
    ForwardFftStereo(reference_spectrum.get(), fft_order, reference);
    for (const int channel : {0, 2}) correct(spectrum.get() + channel, reference_spectrum.get() + channel);
    std::fill_n(spectrum.get() + kFloatsPerBin * half_size, kFloatsPerBin, 0.0f);
    InverseFftStereo(spectrum.get(), fft_order, out);
}

// 1 as a rule; less as the lowest bins stand out against the quietest octave.
float Loudness2::raising_share(const float* bins) const {
    constexpr int kLowBins = 10, kFirstOctaveBin = 20;
    constexpr float kFullExcess = 6144;
    float lows = 0;
    for (int k = 0; k < kLowBins; ++k) lows += std::sqrt(power(bins, k)) / static_cast<float>((k + 1) * (k + 1));
    float quietest = 2 * lows;
    for (int first = kFirstOctaveBin; first < fft_size / 4; first *= 2) {
        float octave = 0;
        for (int k = first; k < 2 * first; ++k) octave += std::sqrt(power(bins, k));
        quietest = std::min(quietest, octave);
    }
    return std::clamp(1 - (lows - quietest / 2) / (kFullExcess * static_cast<float>(fft_size)), 0.0f, 1.0f);
}

void Loudness2::correct(float* bins, const float* reference_bins) const {
    const float share = raising_share(bins);
    for (int k = 1; k < half_size; ++k) {
        const float ratio = std::sqrt((power(reference_bins, k) + 1e-9f) / (power(bins, k) + 1e-9f));
        const float gain = std::min(1.0f, ratio) * std::clamp(ratio * share / 2, 1.0f, kLargestRaise);
        bins[kFloatsPerBin * k] *= gain;
        bins[kFloatsPerBin * k + 1] *= gain;
    }
}
