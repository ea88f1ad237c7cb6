#include "stereogen/clip/engine/masks/MaskWeights.h"

#include "stereogen/clip/engine/base/VectorMath.h"

void MaskWeights::update(const BlockFormat& format, float high_offset_share) {
    const float* const allowed = context_.high_frequency_edge;
    has_edge_ =
        context_.settings.high_frequency_edge_on && allowed && vec::largest(allowed, context_.format.bins()) > 0;
    std::fill_n(&edge[0], format.bins(), 1.0f);
    const int stride = context_.format.size() / format.size();
    for (int k = 0; has_edge_ && k < format.bins(); ++k) edge[k] = 1 + allowed[k * stride];
    update_curve(format, high_offset_share);
}

// Idle: these gains are 0.
void MaskWeights::update_curve(const BlockFormat& format, float high_offset_share) {
    const ClipCoreSettings& settings = context_.settings;
    const float low = settings.mask_gain_low, mid = settings.mask_gain_mid;
    const float high =
        settings.mask_gain_high + (settings.mask_high_offset_on ? high_offset_share * settings.mask_high_offset : 0);
    for (int k = 0; k < format.bins(); ++k) {
        const float hz = static_cast<float>(k) * format.bin_hz();
        const float past_low = vec::unit((hz - 150) * (1.0f / 200)), past_mid = vec::unit((hz - 3000) * (1.0f / 2000));
        curve[k] = 1 + vec::mix(vec::mix(low, mid, past_low), high, past_mid);
    }
}

// The few bins around each one against the 250 Hz on both sides of them.
void MaskWeights::measure_tonality(const float* magnitudes) {
    const BlockFormat& format = context_.format;
    const int wide = std::max(2, format.bin(250));
    const int narrow = std::min(wide / 5, 2);
    std::fill_n(&tonality_[0], format.bins(), 0.0f);
    double around = 0;
    for (int k = 0; k < 2 * wide; ++k) around += magnitudes[k];
    for (int k = wide; k < format.half() - wide; ++k) {
        around += magnitudes[k + wide];
        double centre = 0;
        for (int i = k - narrow; i <= k + narrow; ++i) centre += magnitudes[i];
        tonality_[k] = static_cast<float>(centre / std::max(1.0, around - centre));
        around -= magnitudes[k - wide];
    }
}

void MaskWeights::spare_tones(const float* magnitudes) {
    if (!has_edge_ || context_.settings.phat_mids) return;
    const BlockFormat& format = context_.format;
    measure_tonality(magnitudes);
    const int mids_begin = format.bin(300);
    const int mids_end = std::min(format.bins(), static_cast<int>(std::ceil(format.position(5000))));
    const float purest = vec::largest(tonality_ + mids_begin, mids_end - mids_begin);

    // The share of the edge dips at a tone and recovers by a half in 200 Hz. Each direction is followed on its
    // own, and the milder dip counts. The way down dips less the less pure the purest tone is: without a pure
    // tone there is nothing to spare, and the edge stays.
    const auto recovery = static_cast<float>(0.5 / format.position(200));
    const float base = context_.settings.tonality_base;
    float share = 1;
    const auto follow = [&](float dip) {
        const float here = vec::bounded(vec::lesser(base - dip, share), -1, 1);
        share = vec::lesser(here + recovery, 1);
        return here;
    };
    for (int k = 0; k < format.bins(); ++k) edge[k] = vec::greater(follow(tonality_[k]), 0);
    for (int k = format.half(); k >= 0; --k) {
        const float downward = follow(std::min(purest, 2.0f) * tonality_[k]);
        edge[k] = 1 + vec::greater(edge[k], downward) * context_.high_frequency_edge[k];
    }
}
