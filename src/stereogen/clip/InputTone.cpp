#include "stereogen/clip/InputTone.h"

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr float kPhatMids = 0.12f;  // 1 dB
constexpr float kHighsBeginHz = 4000, kHighsFullHz = 6000;

// Dense programme is 0.01 to 0.1 over the ceiling.
constexpr float kYieldToOverload = 3, kLeastHighs = 0.5f;

// RMS of what stands above the ceiling, against that of the ceiling itself. 0 for programme that isn't clipped.
float overload(const ChannelPair& channels, const float* ceiling, int size) {
    float excess = 0;
    for (const float* const channel : channels) {
        excess += vec::sum_of(size, [=](int i) {
            const float above = vec::greater(std::abs(channel[i]) - kClipFullScale * ceiling[i], 0);
            return above * above;
        });
    }
    return std::sqrt(excess / (2 * vec::energy(ceiling, size))) / kClipFullScale;
}

}  // namespace

void InputTone::shape(const GeneratorClipSettings& settings, const BlockFormat& format, const float* ceiling,
                      const float* mid_weights, const ChannelPair& channels) {
    float highs = 1;
    if (!settings.sparkling_highs) {
        highs = std::max(kLeastHighs, 1 - kYieldToOverload * overload(channels, ceiling, format.size()));
    }
    const float push = settings.phat_mids ? kPhatMids : 0;
    if (highs == 1 && push == 0) return;
    for (float* const channel : channels) {
        format.forward(channel, spectrum_);
        for (int k = 0; k < format.bins(); ++k) {
            const float hz = static_cast<float>(k) * format.bin_hz();
            const float past_mids = vec::unit((hz - kHighsBeginHz) / (kHighsFullHz - kHighsBeginHz));
            vec::scale_bin(spectrum_, k, vec::mix(1, highs, past_mids) * (1 + push * mid_weights[k]));
        }
        format.inverse(spectrum_, channel);
    }
}
