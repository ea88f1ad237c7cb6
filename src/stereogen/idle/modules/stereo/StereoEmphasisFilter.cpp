#include "stereogen/idle/modules/stereo/StereoEmphasisFilter.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/ChainBlockRecord.h"

void StereoEmphasisFilter::Reset() {
    EmphasisFilter4k::Reset();
    peak_control = 0;
}

void StereoEmphasisFilter::apply_response(float* stereo_spectrum, const EqCurve* curve) {
    compute_response(curve);
    auto* const bins = reinterpret_cast<std::complex<float>*>(stereo_spectrum);
    for (int k = 0; k <= half_size; ++k) {
        const std::complex<float> factor = iir_active() ? gains()[k] * response()[k] : gains()[k];
        bins[2 * k] *= factor;
        bins[2 * k + 1] *= factor;
    }
    if (!(peak_control > 0)) return;
    for (const int channel : {0, 1}) {
        const float gain = peak_gain(bins + channel);
        for (int k = 0; k <= half_size; ++k) bins[2 * k + channel] *= gain;
    }
}

// Compares the channel with what it would be if its strongest lines from 300 to 1500 Hz were cut to three times the
// fourth strongest.
float StereoEmphasisFilter::peak_gain(const std::complex<float>* channel) {
    const float bins_per_hz = static_cast<float>(fft_size) / sample_rate;
    const int low = std::max(1, static_cast<int>(300 * bins_per_hz));
    const int high = std::min(static_cast<int>(1500 * bins_per_hz), half_size - 1);
    if (low >= high) return 1;

    float total = 1;
    for (int k = 0; k < half_size; ++k) total += magnitudes_[k] = std::abs(channel[2 * k]);
    float strongest = 1, fourth = 1;
    for (int pass = 0; pass < 4; ++pass) {
        const auto peak = std::max_element(magnitudes_.begin() + low, magnitudes_.begin() + high);
        fourth = std::max(1.0f, *peak);
        if (pass == 0) strongest = fourth;
        if (*peak > 1) std::fill(peak - 1, peak + 2, 0.0f);
    }
    const float cap = std::max(3 * fourth, 0.25f * strongest);
    float excess = 0;
    for (int k = low; k < high; ++k) excess += std::max(0.0f, std::abs(channel[2 * k]) - cap);
    const float kept = (total - excess) / total;
    return std::max(1 - peak_control, kept * kept);
}

void StereoEmphasisFilter::process_stereo(ScratchSet& scratch, const ChainBlockRecord& record, float* spectrum,
                                          const StereoFilterBlock& block, const EqCurve* curve) {
    BindScratch(scratch);
    sample_rate = record.sample_rate;
    set_fft_order(record.fft_order);
    begin_stereo_filter(*this, block, spectrum, frame_buffer);
    apply_response(spectrum, curve);
    end_stereo_filter(*this, block, spectrum, frame_buffer);
}
