#include "stereogen/clip/schedule/IterationLoop.h"

#include <algorithm>

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr float kFullTrebleHz = 6000;

}  // namespace

int IterationLoop::first_iteration_with_rf_mask(int iterations) {
    return std::max(2, std::min(iterations / 2, iterations / 6 + 2));
}

// The multiple of each overshoot that an iteration takes off. The clean-up brings a part of every peak back, so the
// last ones take the most. With less, peaks are left to the limiter behind the clipper; with more, there is distortion
// for nothing. Tuning, see Clip.h. Of the table only the row up to 9 is in use, for 8 iterations.
float IterationLoop::iteration_weight(int iteration, int iterations) {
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

int IterationLoop::run_iterations(const Plan& plan) {
    const int soft_iterations = context_.settings().soft_passes + context_.settings().extra_soft_passes;  // idle: extra
    if (soft_iterations > 0) {
        context_.for_channels([](ClipCore& core, int) { core.blender.keep_original(core.passes.pass_buffer(0)); });
        soft_level_ = kClipFullScale * soft_level_factor();
    }
    if (plan.use_quadrature) warm_up();

    int buffer = 0;
    for (int iteration = -soft_iterations; iteration < plan.iterations; ++iteration) {
        prepare_channels(iteration, buffer);
        const bool spectra = clip(iteration, buffer, plan);
        buffer = clean_channels(iteration, buffer, plan, spectra);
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

// Lets the quadrature component take what it can before anything audible is clipped.
void IterationLoop::warm_up() {
    const int count = context_.settings().warm_up_passes;
    for (int pass = 0; pass < count; ++pass) {
        passes_.warm_up_quadrature({.channels = context_.pass_buffers(0),
                                    .fraction = 1 + 2 * static_cast<float>(pass) / static_cast<float>(count),
                                    .use_quadrature = true});
    }
}

void IterationLoop::prepare_channels(int iteration, int buffer) {
    const ClipCoreSettings& settings = context_.settings();
    const bool limit_highs = settings.bass_protection_on && iteration > 0 && iteration < settings.highs_split_passes;
    context_.for_channels([&](ClipCore& core, int) {
        float* const channel = core.passes.pass_buffer(buffer);
        core.masks.spread_mask(iteration);
        if (limit_highs) core.segments.limit_highs(channel, kFullTrebleHz);
        if (iteration == 0 && settings.prioritize_mids) core.blender.keep_mids(channel);
    });
}

// The first ones run at 4 times the rate, the others at 16 times, where the RF spectrum can be measured.
bool IterationLoop::clip(int iteration, int buffer, const Plan& plan) {
    const ClipCoreSettings& settings = context_.settings();
    const int first_with_rf_mask = first_iteration_with_rf_mask(plan.iterations);
    const bool soft = iteration < 0;
    CompositePasses::Pass pass{
        .channels = context_.pass_buffers(buffer), .use_quadrature = plan.use_quadrature, .spectra_wanted = true};
    if (soft) {
        pass.level = soft_level_;
        pass.round = iteration + 1 + settings.soft_passes;
        return passes_.clip_pass_x4(pass);
    }
    pass.fraction = iteration_weight(iteration, plan.iterations);
    if (!plan.mask_on) return passes_.clip_pass_x16(pass, nullptr);
    if (iteration + 1 < first_with_rf_mask) return passes_.clip_pass_x4(pass);
    const RfMaskStep::Iteration rf{.schedule = {.iterations = plan.iterations,
                                                .first_with_slew = first_with_rf_mask,
                                                .effort = settings.mask_schedule},
                                   .number = iteration + 1};
    return passes_.clip_pass_x16(pass, &rf);
}

int IterationLoop::clean_channels(int iteration, int buffer, const Plan& plan, bool spectra) {
    int cleaned[2];  // the same for both
    context_.for_channels([&](ClipCore& core, int c) {
        cleaned[c] = core.passes.pass_cleanup(iteration, buffer, clean_up(c, plan), spectra);
        float* const channel = core.passes.pass_buffer(cleaned[c]);
        if (iteration == 0 && core.settings.prioritize_mids) core.blender.give_mids_back(channel);
        if (iteration < 0) core.blender.fade_to_original(channel, iteration);
    });
    return cleaned[0];
}
