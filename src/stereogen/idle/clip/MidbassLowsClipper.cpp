#include "stereogen/idle/clip/MidbassLowsClipper.h"

#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/clip/engine/clippers/ClipKernels.h"
#include "stereogen/clip/engine/masks/MaskLimit.h"

// The flank has the shape of the boost in BassLevelFit. Its corner is rounded off, the more the shorter the overlap.
void MidbassLowsClipper::cut_lows(const float* midbass, float level) {
    const BlockFormat& format = context_.format;
    const int first = format.bin(context_.settings.bass_split_low_hz);
    const int last = format.bin(context_.settings.bass_split_high_hz);
    const auto flank = [&](int bin) {
        const float along = static_cast<float>(bin - first) / static_cast<float>(last - first + 1);
        return (1 / vec::mix(level, 1, along) - 1) * level / (1 - level);
    };
    float* const spectrum = unclipped_spectrum_;
    format.forward(midbass, spectrum);
    for (int k = first; k <= last; ++k) vec::scale_bin(spectrum, k, flank(k));

    const ChainBlockRecord& record = *context_.block_record;
    const auto orders_short = static_cast<float>(12 - format.order);
    const float hop_share = static_cast<float>(record.hop) / static_cast<float>(record.block_total);
    const float rounding =
        std::max((hop_share - 0.2f) * std::pow(0.75f, orders_short), 0.4f * std::exp2(-orders_short));
    float gain = last > first ? flank(first + 1) : 1;
    for (int k = first; k >= 0; --k) {
        gain = vec::mix(1, gain, rounding);
        vec::scale_bin(spectrum, k, gain);
    }
    std::fill(spectrum + 2 * (last + 1), spectrum + 2 * format.bins(), 0.0f);
    format.inverse(spectrum, lows_);
}

void MidbassLowsClipper::clip_lows(float level, bool first_pass) {
    const ClipCoreSettings& settings = context_.settings;
    const int size = context_.format.size();
    const float limit = kClipFullScale * level;
    clip_copy_1x(lows_, correction_, context_.ceiling, size,
                 {limit * settings.ceiling_positive, limit * settings.ceiling_negative});
    vec::subtract(correction_, lows_, correction_, size);
    if (envelope_.enabled()) {
        if (first_pass) {
            envelope_.advance(*context_.memory->midbass_lows.visit(context_.block_record->turn), correction_);
        }
        for (int i = 0; i < size; ++i) {
            const float allowed = context_.ceiling[i] * envelope_.delayed()[i];
            correction_[i] = vec::bounded(correction_[i], -allowed, allowed);
        }
    }
    vec::add(lows_, correction_, lows_, size);
}

void MidbassLowsClipper::preclip_midbass_lows(float* midbass, float bass_factor) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    const float level = std::max(1e-5f, bass_factor * settings.midbass_lows_level);
    if (level >= 1) return;
    cut_lows(midbass, level);
    vec::subtract(midbass, lows_, midbass, format.size());
    for (int pass = 0; pass < settings.midbass_lows_passes; ++pass) {
        if (pass > 0) {
            format.forward(lows_, lows_);
            limit_to_reference(lows_, unclipped_spectrum_, format.bins(), 1);
            format.inverse(lows_, lows_);
        }
        clip_lows(level, pass == 0);
    }
    vec::add(midbass, lows_, midbass, format.size());
    masks_.clean(midbass, settings.mask_variant);
}
