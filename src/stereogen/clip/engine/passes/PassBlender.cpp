#include "stereogen/clip/engine/passes/PassBlender.h"

#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/clip/engine/masks/SpectrumCrossfade.h"

void PassBlender::keep_original(const float* block) {
    context_.format.forward(block, original_);
}

void PassBlender::fade_to_original(float* block, int pass) const {
    const ClipCoreSettings& settings = context_.settings;
    const float step =
        settings.prepass_fade_mode == 0 ? 0 : 1 / static_cast<float>(std::max(1, settings.pre_passes - 1));
    const int passes_to_come = -pass - 1;
    const float early = step * static_cast<float>(passes_to_come);
    const float early_for_bass = step * static_cast<float>(passes_to_come - settings.extra_pre_passes);
    const float low_range_hz = std::max(0.0f, settings.prepass_low_fade_hz - 30);
    const float low_hz = std::max(0.0f, settings.prepass_low_fade_hz - early_for_bass * low_range_hz);
    context_.format.forward(block, block);
    crossfade_spectrum(context_, original_, block, {2400 + 6800 * early, 4800 + 9200 * early}, {low_hz, 1.5f * low_hz});
    context_.format.inverse(block, block);
}

void PassBlender::keep_previous(const float* block) {
    context_.format.forward(block, previous_);
}

void PassBlender::blend_with_previous(float* block) const {
    if (!context_.blend_weights) return;
    const BlockFormat& format = context_.format;
    format.forward(block, block);
    for (int k = 0; k < format.bins(); ++k) vec::mix_bin(block, previous_, k, context_.blend_weights[k]);
    format.inverse(block, block);
}
