#include "stereogen/clip/engine/masks/ReferenceLimiter.h"

#include "stereogen/clip/engine/base/VectorMath.h"

void ReferenceLimiter::build_masks(const float* reference, bool widen) {
    const int top = masks_.grid.format().half();
    float* const magnitudes = magnitudes_;
    for (int frame = 0; frame < masks_.grid.count(); ++frame) {
        masks_.grid.analyse(reference, frame, reference_spectrum_);
        float* const mask = masks_.row(frame);
        vec::magnitudes(reference_spectrum_, widen ? magnitudes : mask, top + 1);
        if (!widen) continue;
        mask[0] = std::max(magnitudes[0], magnitudes[1]);
        for (int k = 1; k < top; ++k) {
            mask[k] = vec::greater(magnitudes[k], vec::greater(magnitudes[k - 1], magnitudes[k + 1]));
        }
        mask[top] = std::max(magnitudes[top - 1], magnitudes[top]);
        constexpr float kBassRoom[] = {2, 1.75f, 1.5f, 1.25f};  // short frames measure the bass badly
        vec::multiply(mask, kBassRoom, std::size(kBassRoom));
    }
}

void ReferenceLimiter::limit_frames(const float* input, float* output, float level, std::optional<PartialLimit> part) {
    const int bins = masks_.grid.format().bins();
    if (part) part->last = std::min(part->last, bins - 1);
    masks_.filter(input, output, [&](float* spectrum, const float* mask) {
        if (part) {
            limit_to_mask(spectrum, mask, level, *part);
        } else {
            limit_to_mask(spectrum, mask, bins, level, true);
        }
        spectrum[0] = vec::bounded(spectrum[0], -2 * mask[0], 2 * mask[0]);
    });
}

void ReferenceLimiter::spectral_limit_long(const BlockFormat& format, float* audio, const float* reference,
                                           const Options& options) {
    masks_.grid.configure(format, options.frame_order, (1 << options.frame_order) / 2);
    if (options.analyse) build_masks(reference, !options.single_pass);
    limit_frames(audio, limited_, options.level_1, options.first_pass_part);
    if (options.single_pass) {
        std::copy_n(&limited_[0], format.size(), audio);
        return;
    }
    format.forward(limited_, limited_);
    format.forward(reference, reference_spectrum_);
    limit_to_reference(limited_, reference_spectrum_, format.bins(), options.level_block);
    format.inverse(limited_, limited_);
    limit_frames(limited_, audio, options.level_2, std::nullopt);
}

void ReferenceLimiter::spectral_limit_short(const BlockFormat& format, float* audio, const float* reference,
                                            float level, PartialLimit part) {
    format.forward(audio, limited_);
    format.forward(reference, reference_spectrum_);
    vec::magnitudes(reference_spectrum_, magnitudes_, format.bins());
    part.last = std::min(part.last, format.half());
    limit_to_mask(limited_, magnitudes_, level, part);
    format.inverse(limited_, audio);
    std::replace_if(
        audio, audio + format.size(), [](float sample) { return !(std::abs(sample) < 4e8f); }, 0.0f);
}
