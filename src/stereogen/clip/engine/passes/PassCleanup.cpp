#include "stereogen/clip/engine/passes/PassCleanup.h"

#include "stereogen/clip/engine/masks/MaskLimit.h"

namespace {

// Very long runs are allowed a little more with every pass from the given one on, or they would not converge.
float late_allowance(int pass, int from_pass, float step) {
    return 1 + step * static_cast<float>(std::max(0, pass - from_pass));
}

float final_boost(int pass, int passes) {
    if (pass < 0) return 1;
    return pass == passes - 1 ? 1.2f : pass == passes - 2 ? 1.05f : 1;
}

}  // namespace

int PassCleanup::pass_cleanup(int pass, int buffer, const PassPlan& plan, bool spectrum_ready) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    const float boost = settings.final_pass_boost ? final_boost(pass, plan.passes) : 1;  // off is idle

    float* const block = buffers_[buffer];
    if (!spectrum_ready) format.forward(block, block);
    limit_to_mask(block, masks_.spectral_mask, format.bins(), boost * late_allowance(pass, 14, 0.005f),
                  !settings.mask_variant);  // idle: mask_variant
    if (pass >= 0 && settings.bass_protection_on && !plan.no_extra_mask) maskers_.limit_neighbours(block);
    format.inverse(block, block);
    if (pass >= plan.stage_limit) return buffer;

    const float level = boost * late_allowance(pass, 12, 0.01f);
    buffer = clean_frames(masks_.frame_masks, buffer, level * (1 + settings.frame_stage_gain) * (1 + plan.boost));
    if (pass >= 0 && pass < settings.short_frame_passes) {
        buffer = clean_frames(masks_.short_frame_masks, buffer,
                              level * (1 + settings.short_frame_stage_gain) * (1 + 0.5f * plan.boost));
    }
    return buffer;
}

int PassCleanup::clean_frames(FrameMasks& masks, int buffer, float level) {
    if (masks.grid.count() == 0) return buffer;
    const int bins = masks.grid.format().bins();
    masks.filter(buffers_[buffer], buffers_[1 - buffer],
                 [=](float* spectrum, const float* mask) { limit_to_mask(spectrum, mask, bins, level, false); });
    return 1 - buffer;
}
