#include "stereogen/clip/engine/masks/SpectrumCrossfade.h"

#include "stereogen/clip/engine/base/VectorMath.h"

void crossfade_spectrum(const ClipContext& context, const float* unclipped, float* spectrum, FadeRange clipped,
                        FadeRange low) {
    const BlockFormat& format = context.format;
    // Idle
    if (context.settings.prepass_fade_mode == kFadeByEnergy) return fade_by_energy(format, unclipped, spectrum);

    const auto nearest_eighth_bin = [&](float hz) { return (format.bin(hz) + 4) & ~7; };
    const int first = nearest_eighth_bin(clipped.from_hz), last = nearest_eighth_bin(clipped.to_hz);

    const int low_begin = format.bin(low.from_hz), restored_from = format.bin(low.to_hz);
    for (int k = low_begin; k < restored_from; ++k) {
        vec::mix_bin(spectrum, unclipped, k, static_cast<float>(k - low_begin) / (restored_from - low_begin + 1.0f));
    }
    if (restored_from < first) {
        std::copy(unclipped + 2 * restored_from, unclipped + 2 * first, spectrum + 2 * restored_from);
    }
    const float step = 1 / static_cast<float>(std::max(1, last - first + 1));
    for (int k = first; k <= last; ++k) vec::mix_bin(spectrum, unclipped, k, static_cast<float>(last - k) * step);
}
