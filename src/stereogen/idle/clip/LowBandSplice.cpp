#include "stereogen/idle/clip/LowBandSplice.h"

#include "stereogen/clip/engine/base/VectorMath.h"

int LowBandSplice::top_bin() const {
    return vec::round_up_to_8(context_.format.bin(4800));
}

void LowBandSplice::cut_low_band(const float* signal, float* band) const {
    const BlockFormat& format = context_.format;
    const int begin = top_bin(), flank_bins = vec::round_up_to_8(format.size() / 64);
    format.forward(signal, band);
    for (int k = begin; k < format.half(); ++k) {
        vec::scale_bin(band, k, vec::greater(1 - (static_cast<float>(k - begin) + 0.5f) / flank_bins, 0));
    }
    format.inverse(band, band);
}

void LowBandSplice::start_trial(float* block) {
    std::copy_n(block, context_.format.size(), &before_[0]);
    cut_low_band(block, block);
}

void LowBandSplice::keep_low_band(const float* result, float* block) {
    std::copy_n(result, context_.format.size(), &low_alone_[0]);
    std::copy_n(&before_[0], context_.format.size(), block);
}

void LowBandSplice::splice(int trial, float* result, float* block) {
    const BlockFormat& format = context_.format;
    const int size = format.size();
    if (trial == 0) {
        cut_low_band(result, low_within_);
        const float energy_ratio = (1 + vec::energy(low_within_, size)) / (1 + vec::energy(low_alone_, size));
        low_band_loss_ = vec::unit(15 * (1 - std::pow(energy_ratio, 0.625f)) - 0.25f);
    }
    format.forward(result, result);
    format.forward(low_alone_, low_alone_);
    const int begin = vec::round_up_to_8(format.bin(2400)), end = top_bin();
    std::copy_n(&low_alone_[0], 2 * begin, result);
    for (int k = begin; k < end; ++k) {
        vec::mix_bin(result, low_alone_, k, 1 - (k - begin + 0.5f) / (end - begin + 1.0f));
    }
    format.inverse(result, block);
    if (trial > 0) vec::mix(block, before_, 1 - low_band_loss_, size);
}
