#include "stereogen/clip/engine/masks/AllowedSpectrum.h"

#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/clip/engine/masks/MaskLimit.h"

namespace {

constexpr float kLowEndHz = 250, kMidBeginHz = 500, kMidEndHz = 4000, kHighBeginHz = 6000;

void apply_transition(float* mask, int begin, int end, float from_gain, float to_gain) {
    const float step = 1 / static_cast<float>(end - begin + 1);
    for (int k = begin; k < end; ++k) {
        mask[k] *= vec::mix(from_gain, to_gain, (static_cast<float>(k - begin) + 0.5f) * step);
    }
}

}  // namespace

void BandGains::yield_to_intermodulation(float ratio) {
    mid_im_factor = vec::mix(1, mid_im_factor, vec::unit(1 - 0.4f * (ratio - 1.5f)));
}

void BandGains::yield_to_dull_treble(float high_energy, float rest_energy) {
    const float share = (1e-5f + high_energy) / (1e-5f + rest_energy);
    high_energy_factor = vec::mix(1, high_energy_factor, vec::unit(4 * (share - 0.1f)));
}

void AllowedSpectrum::clean(float* signal, bool keep_dc) const {
    const BlockFormat& format = context_.format;
    format.forward(signal, signal);
    limit_to_mask(signal, spectral_mask, format.bins(), 1, keep_dc);
    format.inverse(signal, signal);
}

void AllowedSpectrum::apply_band_gains() {
    if (gains.band_gain_low == 1 && gains.mid_im_factor == 1 && gains.high_energy_factor == 1) return;
    weight_frames(frame_masks);
    weight_frames(short_frame_masks);
    weight_block();
}

void AllowedSpectrum::weight_frames(FrameMasks& masks) {
    if (masks.grid.count() == 0) return;
    const BlockFormat& format = masks.grid.format();
    const int high_begin = vec::round_up_to_8(format.nearest_bin(kHighBeginHz));
    std::fill_n(&gain_curve_[0], format.bins(), gains.high_energy_factor);
    for (int k = 0; k < high_begin; ++k) {
        const float hz = static_cast<float>(k) * format.bin_hz();
        const float past_low = vec::unit((hz - kLowEndHz) / (kMidBeginHz - kLowEndHz));
        const float past_mid = vec::unit((hz - kMidEndHz) / (kHighBeginHz - kMidEndHz));
        const float below_high = vec::mix(gains.band_gain_low, gains.mid_im_factor, past_low);
        gain_curve_[k] = vec::mix(below_high, gains.high_energy_factor, past_mid);
    }
    for (int frame = 0; frame < masks.grid.count(); ++frame) {
        vec::multiply(masks.row(frame), gain_curve_, format.bins());
    }
}

void AllowedSpectrum::weight_block() {
    const BlockFormat& format = context_.format;
    const int low_end = format.nearest_bin(kLowEndHz);
    const int mid_begin = format.nearest_bin(kMidBeginHz);
    const int mid_end = vec::round_up_to_8(format.nearest_bin(kMidEndHz));
    const int high_begin = vec::round_up_to_8(format.nearest_bin(kHighBeginHz));
    vec::scale(spectral_mask, gains.band_gain_low, low_end);
    apply_transition(spectral_mask, low_end, mid_begin, gains.band_gain_low, gains.mid_im_factor);
    vec::scale(spectral_mask + mid_begin, gains.mid_im_factor, mid_end - mid_begin);
    apply_transition(spectral_mask, mid_end, high_begin, gains.mid_im_factor, gains.high_energy_factor);
    vec::scale(spectral_mask + high_begin, gains.high_energy_factor, format.bins() - high_begin);
}

void AllowedSpectrum::spread_mask(int pass) {
    if ((pass == 2 || pass == 4) && context_.settings.mask_spreading) {  // idle
        spread_peaks((context_.format.bin(3000) + 4) & ~7, 0.125f * static_cast<float>(pass), 1);
    } else if (pass >= 11 && pass <= 13) {
        const float urgency = 0.1f * static_cast<float>(pass - 3);
        spread_peaks(0, 0.25f * urgency * urgency, 0);
    }
}

// Decay is the factor from bin to bin in a block of 4096; it fades in over the half spectrum above first_bin.
void AllowedSpectrum::spread_peaks(int first_bin, float decay, float loss) {
    for (int order = std::max(8, context_.format.order); order < 12; ++order) decay *= decay;
    const int end = context_.format.half();
    const float slope = 2 * decay / static_cast<float>(end);
    const auto decay_at = [&](int bin) { return std::min(decay, static_cast<float>(bin - first_bin) * slope); };
    float* const mask = spectral_mask;
    for (int k = first_bin + 1; k < end; ++k) mask[k] = std::max(mask[k], decay_at(k - 1) * mask[k - 1] - loss);
    for (int k = end - 2; k >= first_bin; --k) mask[k] = std::max(mask[k], decay_at(k + 2) * mask[k + 1]);
}
