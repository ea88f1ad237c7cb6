#include "stereogen/idle/clip/IdleLoop.h"

namespace {

constexpr int kStageBeforeLoop = 87;  // for an observer
constexpr int kShortMaskSchedule = 2;

}  // namespace

int IdleLoop::run_variant(const Variant& variant) {
    variant_ = variant;
    last_factor_ = 0;
    const int result = run_iterations(variant);
    show(variant.iterations - 1, result);
    return result;
}

void IdleLoop::prepare_channels(int iteration, int buffer) {
    const int first = -context_.settings().soft_passes - context_.settings().extra_soft_passes;
    show(iteration == first ? kStageBeforeLoop : iteration - 1, buffer);
    IterationLoop::prepare_channels(iteration, buffer);
}

void IdleLoop::show(int stage, int buffer) const {
    if (!observer) return;
    const ChannelPair channels = context_.pass_buffers(buffer);
    ProbeRecord record{.tap = stage};
    tap_record_init(record, context_.record, channels[0], channels[1]);
    observer->on_channels(record);
}

PassPlan IdleLoop::clean_up(int channel, const Plan& plan) const {
    PassPlan clean_up = variant_.clean_up;
    clean_up.passes = plan.iterations;
    clean_up.boost = variant_.boost[channel];
    return clean_up;
}

bool IdleLoop::clip(int iteration, int buffer, const Plan& plan) {
    const ClipCoreSettings& settings = context_.settings();
    const bool soft = iteration < 0, masked = plan.mask_on || variant_.mask_alt;
    const int first_with_rf_mask =
        settings.light_mode ? plan.iterations - 1 : first_iteration_with_rf_mask(plan.iterations);
    const bool early = settings.use_weights && (soft || iteration < plan.iterations - settings.tail_iterations) &&
                       iteration + 1 < first_with_rf_mask;
    const int factor = !variant_.oversample || early ? 4 : soft || masked || iteration >= variant_.x16_from ? 16 : 8;
    round_ = iteration == 0 || factor != last_factor_ ? 1 : round_ + 1;
    last_factor_ = factor;

    CompositePasses::Pass pass{.channels = context_.pass_buffers(buffer),
                               .level = soft ? soft_level_ : kClipFullScale,
                               .round = round_,
                               .progress = static_cast<float>(std::max(iteration - 1, 0)) /
                                           static_cast<float>(std::max(1, plan.iterations - 2)),
                               .use_quadrature = plan.use_quadrature,
                               .spectra_wanted = true};
    if (!soft && settings.use_weights) pass.fraction = iteration_weight(iteration, plan.iterations);
    if (factor == 4 && soft && settings.light_mode) {
        context_.for_channels([&](ClipCore& core, int c) {
            core.clipper.clip_to_ceiling_1x(pass.channels[c], core.ceiling(), pass.level, {.iteration = pass.round});
        });
        return false;
    }
    if (factor == 4) return all_passes_.clip_pass_x4(pass);
    if (factor == 8) return all_passes_.clip_pass_x8(pass);
    const RfMaskStep::Iteration rf{
        .schedule = {.iterations = plan.iterations,
                     .first_with_slew = first_with_rf_mask,
                     .effort = variant_.mask_alt ? kShortMaskSchedule : settings.mask_schedule,
                     .weighted = settings.use_weights,
                     .short_frames = settings.short_mask},
        .number = iteration + 1,
        .reduced = settings.light_mode};
    return all_passes_.clip_pass_x16(pass, masked && !soft ? &rf : nullptr);
}
