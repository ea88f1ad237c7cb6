#include "stereogen/clip/engine/bands/BassLevelFit.h"

#include "platform/signal/TargetClones.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr int kShortRunSamples = 48;

// Seven steps of bisection. too_high(value) is positive above the wanted value and negative below it.
template <class Error>
float bisect(float value, float step, Error too_high) {
    for (int round = 0; round < 7; ++round, step /= 2) {
        const float error = too_high(value);
        if (error > 0) value -= step;
        if (error < 0) value += step;
    }
    return value;
}

CORVEX_TARGET_CLONES float clipped_energy(const float* signal, const float* ceiling, int count, float level) {
    return 1 + vec::sum_of(count, [=](int i) {
               const float clipped = vec::lesser(std::abs(signal[i]), level * ceiling[i]);
               return clipped * clipped;
           });
}

}  // namespace

void BassLevelFit::boost_deep_bass(const float* bass, float factor) {
    const BlockFormat& format = context_.format;
    const int first = format.bin(context_.settings.bass_split_low_hz);
    const int last = format.bin(context_.settings.bass_split_high_hz);
    format.forward(bass, boosted_);
    vec::scale(boosted_, 1 / factor, 2 * first);
    for (int k = first; k <= last; ++k) {
        vec::scale_bin(boosted_, k, 1 / vec::mix(factor, 1, static_cast<float>(k - first) / (last - first + 1.0f)));
    }
    format.inverse(boosted_, boosted_);
}

// When nothing needs clipping the search stays where it starts, half way between the factor and 1. That takes two
// sums that are equal to the last bit, so both come from the same function. When next to nothing does, rounding
// steers the search; that is harmless, since the bass then stays under whichever level comes out.
float BassLevelFit::find_level(const float* bass, float factor, float kept_energy_share) const {
    const int size = context_.format.size();
    const float wanted = clipped_energy(bass, context_.ceiling, size, INFINITY) * kept_energy_share;
    return kClipFullScale * bisect((1 + factor) / 2, (1 - factor) / 4, [&](float share) {
               return clipped_energy(bass, context_.ceiling, size, kClipFullScale * share) - wanted;
           });
}

// Where a whole crest may stay above the common level, it gets one level of its own that cuts off the same area. A
// trough below zero has none, and keeps the common level. The composite on the air is made so.
void BassLevelFit::flatten_long_runs(const float* bass, float level, float* levels) const {
    const int size = context_.format.size();
    const float* const ceiling = context_.ceiling;
    for (int begin = 0; begin < size; ++begin) {
        const float threshold = level * ceiling[begin];
        if (!(levels[begin] > threshold)) continue;
        int end = begin;
        while (end < size && (levels[end] > threshold || std::abs(bass[end]) > threshold)) ++end;
        if (end - begin > kShortRunSamples) {
            const auto area_above = [&](const float* limits, float scale) {
                return vec::sum_of(end - begin,
                                   [&](int i) { return vec::greater(bass[begin + i] - scale * limits[begin + i], 0); });
            };
            const float wanted = area_above(levels, 1);
            const float flat =
                bisect(level, level / 8, [&](float tried) { return wanted - area_above(ceiling, tried); });
            for (int i = begin; i < end; ++i) levels[i] = flat * ceiling[i];
        }
        begin = end;
    }
}

void BassLevelFit::fit_bass_level(const float* bass, float factor, float* levels) {
    const int size = context_.format.size();
    const float* const ceiling = context_.ceiling;
    float* const boosted = boosted_;
    boost_deep_bass(bass, factor);
    for (int i = 0; i < size; ++i) {
        levels[i] = std::abs(bass[i]) * vec::lesser(kClipFullScale * ceiling[i] / (std::abs(boosted[i]) + 1e-5f), 1);
    }
    const float energy_before = 1 + vec::energy(boosted, size);
    clipper_.clamp(boosted, ceiling, kClipFullScale);
    const float level = find_level(bass, factor, (1 + vec::energy(boosted, size)) / energy_before);
    flatten_long_runs(bass, level, levels);
    for (int i = 0; i < size; ++i) levels[i] = vec::greater(levels[i], level * ceiling[i]);
}
