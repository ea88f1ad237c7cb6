#include "stereogen/clip/engine/passes/PassRunner.h"

#include <cmath>

#include "stereogen/clip/engine/masks/MaskLimit.h"

namespace {

constexpr int kAdaptivePasses = 3;
constexpr float kSoftPassLevel = 1.1f;

// Very long runs are allowed a little more with every pass from the given one on, or they would not converge.
float late_allowance(int pass, int from_pass, float step) {
    return 1 + step * static_cast<float>(std::max(0, pass - from_pass));
}

float final_boost(int pass, int passes) {
    if (pass < 0) return 1;
    return pass == passes - 1 ? 1.2f : pass == passes - 2 ? 1.05f : 1;
}

}  // namespace

PassRunner::PassRunner(const ClipContext& context, CeilingClipper& clipper, AllowedSpectrum& masks, Maskers& maskers,
                       SegmentLimiter& segments)
    : blender(context), context_(context), clipper_(clipper), masks_(masks), maskers_(maskers), segments_(segments) {}

int PassRunner::run_passes(const PassPlan& wanted) {
    const ClipCoreSettings& settings = context_.settings;
    PassPlan plan = wanted;
    if (settings.adaptive_clip) plan.passes = kAdaptivePasses;
    const int soft_passes = settings.pre_passes + settings.extra_pre_passes;
    const int blended_passes = settings.prioritize_mids ? 1 : 0;
    const bool limit_highs = settings.bass_protection_on && !settings.adaptive_clip;
    if (soft_passes > 0) blender.keep_original(buffers_[0]);

    int buffer = 0;
    iteration_ = 0;
    for (int pass = -soft_passes - blended_passes; pass < plan.passes; ++pass) {
        const bool blended = settings.prioritize_mids && pass == -1;
        masks_.spread_mask(pass);
        if (blended) blender.keep_previous(buffers_[buffer]);
        if (limit_highs && pass >= 1 && pass < settings.highs_split_passes) {
            segments_.limit_highs(buffers_[buffer], 5500);
        }
        clip(buffers_[buffer], pass, plan);
        buffer = pass_cleanup(pass, buffer, plan, plan.oversample);
        if (blended) {
            blender.blend_with_previous(buffers_[buffer]);
        } else if (pass < 0) {
            blender.fade_to_original(buffers_[buffer], pass);
        }
        context_.tap(pass, buffers_[buffer]);
    }
    return buffer;
}

// An oversampled clip leaves the spectrum in the block.
void PassRunner::clip(float* block, int pass, const PassPlan& plan) {
    const float level = pass < 0 ? kSoftPassLevel * kClipFullScale : kClipFullScale;
    const float* const ceiling = context_.ceiling;
    const int order = context_.format.order;
    const int remaining = plan.passes - std::max(pass, 0);
    const float fold_depth = context_.settings.foldback_depth / std::pow(1.5f, static_cast<float>(remaining));
    const float fold_floor = (1 - fold_depth) * level;

    if (plan.oversample && pass >= 0 && pass < plan.limit_2x) {
        const bool fold_back = fold_depth >= 0.0025f && (pass >= 4 || remaining <= 6);
        fft_upsample(block, order, 2);
        clipper_.clip_to_ceiling_2x(block, ceiling, level / 2,
                                    fold_back ? std::optional(fold_floor / 2) : std::nullopt);
        fft_downsample(block, order, 2, true);
        return;
    }
    iteration_ = pass == 0 ? 1 : iteration_ + 1;
    const ClipRound round{.iteration = iteration_,
                          .progress = static_cast<float>(std::max(pass - 1, 0)) / std::max(plan.passes - 2, 1),
                          .fold_back_floor = fold_floor};
    if (plan.oversample) {
        fft_upsample(block, order, 4);
        clipper_.clip_to_ceiling(block, ceiling, level / 4, round);
        fft_downsample(block, order, 4, true);
    } else {
        clipper_.clip_to_ceiling_1x(block, ceiling, level, round);
    }
}

int PassRunner::pass_cleanup(int pass, int buffer, const PassPlan& plan, bool spectrum_ready) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    const float boost = settings.final_pass_boost ? final_boost(pass, plan.passes) : 1;

    float* const block = buffers_[buffer];
    if (!spectrum_ready) format.forward(block, block);
    limit_to_mask(block, masks_.spectral_mask, format.bins(), boost * late_allowance(pass, 14, 0.005f),
                  !settings.mask_variant);
    if (pass >= 0 && settings.bass_protection_on && !plan.no_extra_mask) maskers_.limit_neighbours(block);
    format.inverse(block, block);
    if (pass >= plan.stage_limit) return buffer;

    const float level = boost * late_allowance(pass, 12, 0.01f);
    if (!settings.separate_bass_clip || pass == plan.stage_limit - 1) {
        buffer = clean_frames(masks_.frame_masks, buffer, level * (1 + settings.frame_stage_gain) * (1 + plan.boost));
    }
    if (!settings.separate_bass_clip && pass >= 0 && pass < settings.short_frame_passes) {
        buffer = clean_frames(masks_.short_frame_masks, buffer,
                              level * (1 + settings.short_frame_stage_gain) * (1 + 0.5f * plan.boost));
    }
    return buffer;
}

int PassRunner::clean_frames(FrameMasks& masks, int buffer, float level) {
    if (masks.grid.count() == 0) return buffer;
    const int bins = masks.grid.format().bins();
    masks.filter(buffers_[buffer], buffers_[1 - buffer],
                 [=](float* spectrum, const float* mask) { limit_to_mask(spectrum, mask, bins, level, false); });
    return 1 - buffer;
}
