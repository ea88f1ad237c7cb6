#include "stereogen/clip/engine/bands/BandCombiner.h"

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr BandEdges kBass = BandEdges::below(200, 250);
constexpr BandEdges kTreble = BandEdges::above(1200, 3600);

}  // namespace

// The bass that the treble makes may reach 5 to 10 % of the real bass, its deepest part twice that; the upper figures
// hold when most of it is deep.
void BandCombiner::make_bass_correction(float* clipped_sum) {
    const BlockFormat& format = context_.format;
    const int size = format.size();
    const auto level_of = [&](const float* signal) { return std::sqrt(1 + vec::energy(signal, size)); };
    band_limit(format, clipped_sum, clipped_sum, kBass);
    band_window(format, high_with_bass, correction_, kBass);
    band_fade(format, correction_, deep_correction_, BandEdges::below(0, 200));
    format.inverse(correction_, correction_);

    const float whole = level_of(correction_), deep = level_of(deep_correction_);
    const float allowed = 0.05f * (1 + std::min(1.0f, deep / std::max(1.0f, whole - deep)));
    const float share = whole / level_of(clipped_sum);
    const float gain = std::min(1.0f, allowed / share), deep_gain = std::min(1.0f, 2 * allowed / share);
    float* const correction = correction_;
    const float* const deep_part = deep_correction_;
    for (int i = 0; i < size; ++i) correction[i] = deep_gain * deep_part[i] + gain * (correction[i] - deep_part[i]);
}

void BandCombiner::add_bass_to_treble(const float* lower_bands, float* treble) const {
    const int size = context_.format.size();
    const float share = context_.settings.high_bass_share;
    const float* const lows = treble_lows_;
    for (int i = 0; i < size; ++i) {
        const float limit = share * std::abs(lower_bands[i]);
        treble[i] += vec::bounded(lows[i], -limit, limit);
    }
}

void BandCombiner::combine_bands(const float* spectrum, float* block) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    format.forward(high_with_bass, high_with_bass);
    band_fade(format, high_with_bass, treble_lows_, BandEdges::below(125, 275));
    make_bass_correction(block);
    band_fade(format, high_with_bass, high_with_bass, kTreble);

    // Idle: without its own rounds of clipping the high band is too raw; what survived the trial stands in for it.
    float* const treble = settings.prepass_fade_mode != 0 ? bands_.high : high_with_bass;
    if (settings.highs_split_passes > 0) {
        band_limit(format, high_without_bass, high_without_bass, kTreble);
        segments_.analyse_segments(high_without_bass, high_with_bass, treble);
    }

    bands_.sum_below_high(block);
    add_bass_to_treble(block, treble);
    vec::add(block, treble, block, format.size());
    format.forward(block, high_without_bass);
    maskers_.find(high_without_bass, settings.high_ratio_on ? treble_dominance(format, spectrum) : 1);
    vec::add(block, correction_, block, format.size());
}
