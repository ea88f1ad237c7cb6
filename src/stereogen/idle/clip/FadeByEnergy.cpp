#include <array>

#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/clip/engine/masks/SpectrumCrossfade.h"

namespace {

constexpr int kBands = 128;

using BandWeights = std::array<float, kBands + 2>;

// Energy around a bin under a trapezoid, counting the more the further the bin lies above 5.5 kHz.
float treble_energy(const BlockFormat& format, const float* spectrum, int centre, int band_bins) {
    const auto height = static_cast<float>((centre - format.position(5500)) / format.half());
    if (height <= 0) return 0;
    const int reach = std::max(2, (centre / 8 + 32) >> (12 - format.order));
    const int first = std::max(0, centre - reach), last = std::min(format.half(), centre + reach);
    const float slope = 1 / static_cast<float>(reach - band_bins / 2);
    return height * vec::sum_of(last - first + 1, [=](int i) {
               const float weight = vec::lesser(static_cast<float>(reach - std::abs(first + i - centre)) * slope, 1);
               return weight * vec::power(spectrum, first + i);
           });
}

// The share of the clipped spectrum that survives in each band.
BandWeights weigh_bands(const BlockFormat& format, const float* unclipped, const float* clipped, int band_bins) {
    const int last = format.half() / band_bins;
    BandWeights weights{};
    float loudest = 0;
    for (int band = 0; band <= last; ++band) {
        weights[band] = treble_energy(format, unclipped, band * band_bins, band_bins);
        loudest = std::max(loudest, treble_energy(format, clipped, band * band_bins, band_bins));
    }
    if (loudest == 0) return {};

    const float decay = std::pow(0.990025f, static_cast<float>(band_bins));
    float carried = 0;
    for (int band = 0; band <= last; ++band) {
        carried = std::max(carried * decay, std::sqrt(vec::unit(4 * weights[band] / loudest - 1)));
        weights[band] = carried;
    }
    const float expansion = 1 - 0.75f * static_cast<float>(format.size()) / 4096;
    for (int band = last + 1; band >= 0; --band) {
        carried = std::max(carried * decay, weights[band]);
        weights[band] = std::max(0.0f, (1 + expansion) * carried - expansion);
    }
    return weights;
}

}  // namespace

void fade_by_energy(const BlockFormat& format, const float* unclipped, float* spectrum) {
    const int band_bins = std::max(1, format.half() / kBands);
    const BandWeights weights = weigh_bands(format, unclipped, spectrum, band_bins);
    for (int k = 0; k < format.bins(); ++k) {
        const int band = k / band_bins;
        const float along = static_cast<float>(std::max(0, k - band_bins / 2) % band_bins) / band_bins;
        vec::mix_bin(spectrum, unclipped, k, 1 - vec::mix(weights[band], weights[band + 1], along));
    }
}
