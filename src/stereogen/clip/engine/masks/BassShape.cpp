#include "stereogen/clip/engine/masks/BassShape.h"

#include <array>

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

// The level that each harmonic may have, as a share of the fundamental's: weight / divisor. In its place that is 1/3,
// as in a square wave, then 1/6, 1/9 and 1/12, which is less than there. A fundamental lies anywhere within its bin, so
// harmonic h may fall up to h bins beside its place.
struct Harmonic {
    int number;
    float divisor;
    std::array<float, 10> weights;  // by distance in bins
};

constexpr Harmonic kHarmonics[] = {
    {3, 12, {4, 4, 2, 1}},
    {5, 60, {10, 10, 9, 7, 3, 1}},
    {7, 90, {10, 10, 10, 9, 6, 4, 2, 1}},
    {9, 120, {10, 10, 10, 10, 9, 7.5f, 5.5f, 3.5f, 2, 1}},
};

constexpr float kHarmonicHeadroom = 1.5f;  // times that share

float fade_above_corner(int bin, float corner_bins) {
    return vec::unit(2 - static_cast<float>(bin) / corner_bins);
}

}  // namespace

void BassShape::add_harmonics_of(int bin, float magnitude, int last_bin) {
    for (const Harmonic& harmonic : kHarmonics) {
        const int centre = harmonic.number * std::max(1, bin);
        for (int k = centre - harmonic.number; k <= std::min(centre + harmonic.number, last_bin); ++k) {
            const float weight = harmonic.weights[std::abs(k - centre)] / harmonic.divisor;
            harmonics_[k] = std::max(harmonics_[k], weight * magnitude);
        }
    }
}

// raise_block and raise_frame do the same: each strong bin opens an envelope that falls off upwards, and harmonics have
// room below it. A bin is 9 Hz wide in a block and 38 or 150 Hz in its frames, where a note and its harmonics are
// neighbours or share a bin. So each has its own slopes and its own end of the range. They are tuning, see Clip.h, and
// neither set is computed from the other.
void BassShape::raise_block(float* magnitudes) {
    const BlockFormat& format = context_.format;
    const auto corner = static_cast<float>(format.position(context_.settings.bass_shape_frequency));
    const int last = std::min(format.half(), static_cast<int>(2 * corner));
    const double fundamentals_end = std::min({2.0 * corner, format.position(600), format.size() / 4 - 10.0});
    const float strength = 0.5f * context_.settings.bass_shape_strength * static_cast<float>(format.size()) / 4096;
    const float steepness = format.size() <= 2048 ? 1e-4f : 0.005f;
    std::fill_n(&harmonics_[0], last + 1, 0.0f);

    float envelope = 0, below = 0;  // the envelope falls off above each strong bin and bounds the harmonics
    for (int k = 0; k <= last; ++k) {
        const float magnitude = magnitudes[k];
        if (k < fundamentals_end) add_harmonics_of(k, magnitude, last);
        const float decay = std::max(0.70710677f, std::pow(steepness, 0.5f / static_cast<float>(std::max(1, k))));
        envelope *= decay * std::sqrt(fade_above_corner(k, corner));
        magnitudes[k] = std::max(magnitude, std::min(kHarmonicHeadroom * harmonics_[k], envelope));
        envelope = std::max(envelope, strength * (below + magnitude));
        below = magnitude;
    }
}

void BassShape::raise_frame(const BlockFormat& frame, float* mask, float spread) {
    const ClipCoreSettings& settings = context_.settings;
    const float corner_hz = settings.bass_shape_frequency;
    const float margin_hz = std::min(40 * std::max(0.0f, 1 - 0.0025f * corner_hz), corner_hz);
    const int last = std::min(frame.half(), 1 + frame.bin(corner_hz + margin_hz));
    const auto corner = static_cast<float>(1 + frame.bin(corner_hz));
    std::fill_n(&harmonics_[0], last + 1, 0.0f);

    float envelope = 0, below = 0;
    for (int k = 0; k <= last; ++k) {
        const float magnitude = mask[k];
        add_harmonics_of(k, magnitude, last);
        envelope *= std::pow(0.00005f, 0.5f / static_cast<float>(std::max(1, 4 * k))) * fade_above_corner(k, corner);
        mask[k] = std::max(magnitude, 0.5f * std::min(kHarmonicHeadroom * harmonics_[k], envelope)) + vec::kTiny;
        const float fresh = settings.bass_shape_strength * (below + magnitude);
        const bool resolves_bass = frame.order > 9;
        envelope = resolves_bass ? std::min((settings.harmonic_carry + 1) * fresh, std::max(fresh, envelope)) : fresh;
        below = spread * magnitude;
    }

    constexpr int kSkirtBins = 7;
    for (int k = last + 1; k <= std::min(last + kSkirtBins, frame.half()); ++k) {
        below *= spread / 2;
        mask[k] = std::max(mask[k], below) + vec::kTiny;
    }
}
