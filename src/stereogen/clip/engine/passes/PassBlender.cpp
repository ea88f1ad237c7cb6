#include "stereogen/clip/engine/passes/PassBlender.h"

#include "stereogen/clip/engine/base/VectorMath.h"

void PassBlender::keep_original(const float* block) {
    context_.format.forward(block, original_);
}

void PassBlender::fade_to_original(float* block, int pass) const {
    const float early = earliness(-pass - 1);
    context_.format.forward(block, block);
    crossfade_spectrum(context_, original_, block, {2400 + 6800 * early, 4800 + 9200 * early}, clipped_bass(pass));
    context_.format.inverse(block, block);
}

// 1 for the first soft pass, 0 for the last; so always 0 while there is only one. Idle: prepass_fade_mode 0.
float PassBlender::earliness(int passes_to_come) const {
    const ClipCoreSettings& settings = context_.settings;
    const float step =
        settings.prepass_fade_mode == 0 ? 0 : 1 / static_cast<float>(std::max(1, settings.soft_passes - 1));
    return step * static_cast<float>(passes_to_come);
}

void PassBlender::keep_mids(const float* block) {
    context_.format.forward(block, before_pass_);
}

void PassBlender::give_mids_back(float* block) const {
    if (!context_.mid_weights) return;
    const BlockFormat& format = context_.format;
    format.forward(block, block);
    for (int k = 0; k < format.bins(); ++k) vec::mix_bin(block, before_pass_, k, context_.mid_weights[k]);
    format.inverse(block, block);
}

FadeRange PassBlender::clipped_bass(int pass) const {
    const ClipCoreSettings& settings = context_.settings;
    if (!settings.crossfade_low_band) return {};  // what runs
    const float early = earliness(-pass - 1 - settings.extra_soft_passes);
    const float range_hz = std::max(0.0f, settings.prepass_low_fade_hz - 30);
    const float low_hz = std::max(0.0f, settings.prepass_low_fade_hz - early * range_hz);
    return {low_hz, 1.5f * low_hz};
}
