#include "stereogen/clip/schedule/IterationLoop.h"

#include <algorithm>
#include <iterator>

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr int kStageBeforeLoop = 87;  // for an observer
constexpr int kShortMaskSchedule = 2;
constexpr float kFullTrebleHz = 6000;

// The multiple of each overshoot that an iteration takes off.
float iteration_weight(int iteration, int iterations) {
    struct Weights {
        int up_to;  // iterations
        float from_last[8];
    };
    constexpr Weights kTable[] = {{3, {4.5f}},
                                  {4, {4.5f, 3}},
                                  {5, {5, 3, 1.75f}},
                                  {6, {6, 4, 2.5f, 1.75f}},
                                  {7, {5, 4, 3.5f, 2.5f, 1.75f}},
                                  {9, {4, 3.75f, 3.25f, 2.75f, 2.25f, 1.75f}},
                                  {22, {4, 3.75f, 3.25f, 2.25f, 2, 1.75f, 1.5f, 1.25f}}};
    const int to_come = iterations - 1 - iteration;
    if (iteration < 2 || to_come >= 8) return 1;
    for (const Weights& weights : kTable) {
        if (iterations <= weights.up_to) return std::max(1.0f, weights.from_last[to_come]);
    }
    return 1;
}

}  // namespace

int IterationLoop::run_iterations(const Plan& plan) {
    const ClipCoreSettings& settings = context_.settings();
    const int soft_iterations = settings.pre_passes + settings.extra_pre_passes;
    if (soft_iterations > 0) {
        context_.for_channels(
            [](ClipCore& core, int) { core.passes.blender.keep_original(core.passes.pass_buffer(0)); });
        soft_level_ = kClipFullScale * soft_level_factor();
    }
    show(kStageBeforeLoop, 0);
    if (plan.rotate && !settings.light_mode) warm_up();

    int buffer = 0;
    last_factor_ = 0;
    for (int iteration = -soft_iterations; iteration < plan.iterations; ++iteration) {
        prepare_channels(iteration, buffer);
        const bool spectra = clip(iteration, buffer, plan);
        buffer = clean_channels(iteration, buffer, plan, spectra);
        show(iteration, buffer);
    }
    return buffer;
}

// Soft iterations are for programme that is mostly treble. The more there is below 2 kHz, the higher they clip.
float IterationLoop::soft_level_factor() {
    const BlockFormat& format = context_.format();
    const int low_end = format.nearest_bin(2000), high_begin = format.nearest_bin(5000);
    float low = 1, high = 1;
    for (const float* channel : context_.pass_buffers(0)) {
        format.forward(channel, spectrum_);
        const float* const spectrum = spectrum_;
        low += vec::sum_of(low_end, [=](int k) { return vec::magnitude(spectrum, k); });
        high +=
            vec::sum_of(format.half() - high_begin, [=](int k) { return vec::magnitude(spectrum, high_begin + k); });
    }
    return std::max(1.0f, context_.settings().low_high_ratio * low / high);
}

// Counted from 1.
int IterationLoop::first_iteration_with_slew(const Plan& plan) const {
    if (context_.settings().light_mode) return plan.iterations - 1;
    return std::max(2, std::min(plan.iterations / 2, plan.iterations / 6 + 2));
}

// Lets the quadrature component take what it can before anything audible is clipped.
void IterationLoop::warm_up() {
    const int count = context_.settings().warm_up_passes;
    for (int pass = 0; pass < count; ++pass) {
        passes_.warm_up_quadrature({.channels = context_.pass_buffers(0),
                                    .fraction = 1 + 2 * static_cast<float>(pass) / static_cast<float>(count),
                                    .rotate = true});
    }
}

void IterationLoop::prepare_channels(int iteration, int buffer) {
    const ClipCoreSettings& settings = context_.settings();
    const bool limit_highs = settings.bass_protection_on && iteration > 0 && iteration < settings.highs_split_passes;
    context_.for_channels([&](ClipCore& core, int) {
        float* const channel = core.passes.pass_buffer(buffer);
        core.masks.spread_mask(iteration);
        if (limit_highs) core.segments.limit_highs(channel, kFullTrebleHz);
        if (iteration == 0 && settings.prioritize_mids) core.passes.blender.keep_previous(channel);
    });
}

// True when it has left spectra in the channels.
bool IterationLoop::clip(int iteration, int buffer, const Plan& plan) {
    const ClipCoreSettings& settings = context_.settings();
    const bool soft = iteration < 0, masked = plan.mask_on || plan.mask_alt;
    const int first_with_slew = first_iteration_with_slew(plan);
    const bool early = settings.use_weights && (soft || iteration < plan.iterations - settings.tail_iterations) &&
                       iteration + 1 < first_with_slew;
    const int factor = !plan.oversample || early ? 4 : soft || masked || iteration >= plan.x16_from ? 16 : 8;
    round_ = iteration == 0 || factor != last_factor_ ? 1 : round_ + 1;
    last_factor_ = factor;

    CompositePasses::Pass pass{.channels = context_.pass_buffers(buffer),
                               .level = soft ? soft_level_ : kClipFullScale,
                               .round = round_,
                               .progress = static_cast<float>(std::max(iteration - 1, 0)) /
                                           static_cast<float>(std::max(1, plan.iterations - 2)),
                               .rotate = plan.rotate,
                               .spectra_wanted = true};
    if (!soft && settings.use_weights) pass.fraction = iteration_weight(iteration, plan.iterations);

    if (factor == 4 && soft && settings.light_mode) {
        context_.for_channels([&](ClipCore& core, int c) {
            core.clipper.clip_to_ceiling_1x(pass.channels[c], core.ceiling(), pass.level, {.iteration = pass.round});
        });
        return false;
    }
    if (factor == 4) return passes_.clip_pass_x4(pass);
    if (factor == 8) return passes_.clip_pass_x8(pass);
    const RfMaskStep::Iteration rf{.schedule = {.iterations = plan.iterations,
                                                .first_with_slew = first_with_slew,
                                                .effort = plan.mask_alt ? kShortMaskSchedule : settings.mask_schedule,
                                                .weighted = settings.use_weights,
                                                .short_frames = settings.short_mask},
                                   .number = iteration + 1,
                                   .reduced = settings.light_mode};
    return passes_.clip_pass_x16(pass, masked && !soft ? &rf : nullptr);
}

int IterationLoop::clean_channels(int iteration, int buffer, const Plan& plan, bool spectra) {
    int cleaned[2];  // the same for both
    context_.for_channels([&](ClipCore& core, int c) {
        const PassPlan clean_up{.passes = plan.iterations,
                                .stage_limit = plan.stage_limit,
                                .boost = plan.boost[c],
                                .no_extra_mask = plan.no_extra_mask};
        cleaned[c] = core.passes.pass_cleanup(iteration, buffer, clean_up, spectra);
        float* const channel = core.passes.pass_buffer(cleaned[c]);
        if (iteration == 0 && core.settings.prioritize_mids) core.passes.blender.blend_with_previous(channel);
        if (iteration < 0) core.passes.blender.fade_to_original(channel, iteration);
    });
    return cleaned[0];
}

void IterationLoop::show(int stage, int buffer) const {
    if (!context_.observer) return;
    const ChannelPair channels = context_.pass_buffers(buffer);
    ProbeRecord record{.tap = stage};
    tap_record_init(record, context_.record, channels[0], channels[1]);
    context_.observer->on_channels(record);
}
