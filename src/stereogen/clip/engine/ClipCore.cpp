#include "stereogen/clip/engine/ClipCore.h"

#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr int kTrialPasses = 3;

// Short runs are meant to be cheap, and begin at twice the rate instead of four times.
int passes_at_twice_the_rate(int extra_passes) {
    constexpr int kByExtraPasses[] = {1, 2, 3, 3, 4, 4, 0};
    return kByExtraPasses[std::clamp(extra_passes, 0, 6)];
}

}  // namespace

void ClipCore::begin_block(const Binding& binding) {
    const WindowMasks& windows = *binding.record.window_masks;
    context_.format = {binding.record.fft_order, binding.record.sample_rate};
    context_.block_record = &binding.record;
    context_.memory = &binding.memory;
    context_.ceiling = windows.window;
    context_.bass_weight = windows.inv_window_raw;
    context_.excess_weight = windows.shape_over_window;
    context_.excess_gain = windows.overlap_gain;
    context_.emphasis_curve = binding.emphasis_curve;
    context_.blend_weights = binding.blend_weights;
    context_.observer = binding.observer;
    context_.observer_tap = binding.channel;

    clipper.end_block();  // in case the last one was given up half way
    segments.clear();
    maskers.clear();
    splice.reset();
}

void ClipCore::end_block() {
    clipper.end_block();
}

void ClipCore::analyse_block(const float* input, const float* reference) {
    analysis_ = {.passes = std::max(0, settings.extra_passes) + 2,
                 .limit_2x = passes_at_twice_the_rate(settings.extra_passes),
                 .reference_energy = 0.1f + vec::energy(reference, format().size())};
    std::copy_n(input, format().size(), passes.pass_buffer(0));
    analyser.analyse(input, reference);
}

void ClipCore::read_output(float* output, int buffer) {
    std::copy_n(passes.pass_buffer(buffer), format().size(), output);
    output_level_ratio_ = std::sqrt((1 + vec::energy(output, format().size())) / analysis_.reference_energy);
}

bool ClipCore::process_block(const float* input, const float* reference, float* output, bool oversample) {
    float* const block = passes.pass_buffer(0);
    analyse_block(input, reference);
    if (settings.bass_protection_on && settings.multiband_first) multiband.multiband_clip(block, oversample);
    if (preclip_wanted()) {
        if (settings.output_difference) std::copy_n(block, format().size(), &work_[0]);
        run_preclip(block);
        if (settings.preclip_only || settings.output_difference) {
            read_output(output, 0);
            if (settings.output_difference) vec::subtract(output, work_, output, format().size());
            return true;
        }
    }
    if (settings.bass_protection_on && !settings.multiband_first) multiband.multiband_clip(block, oversample);

    clipper.arm_adaptive();
    if (settings.skip_passes) {
        read_output(output, 0);
        return false;
    }
    if (settings.separate_bass_clip) clip_bass_separately(block);
    if (!settings.stop_before_passes) read_output(output, run_final_passes(oversample));
    return false;
}

// After a four-band clip that the composite clipper finishes, the pre-clip is left to it as well.
bool ClipCore::preclip_wanted() const {
    const bool left_to_composite =
        settings.stop_before_passes && settings.bass_protection_on && settings.multiband_first;
    return settings.preclip_enabled && !settings.separate_bass_clip && !left_to_composite;
}

void ClipCore::run_preclip(float* block) {
    preclip.split(block, 0);
    for (BlockArray* band : {&preclip.full, &preclip.low, &preclip.mid}) {
        clipper.clamp_or_dc(*band, ceiling(), kClipFullScale * settings.clip_level);
    }
    if (preclip.mixes_in_frames()) {
        preclip.preclip_frames(block);
    } else {
        preclip.preclip_whole_block(block, vec::sum(ceiling(), format().size()));
    }
}

void ClipCore::clip_bass_separately(float* block) {
    constexpr ClipLimits kBassLimits{24000, 24000}, kRestLimits{30000, 30000};
    const int size = format().size();
    band_limit(format(), block, work_, BandEdges::below(125, 300));
    vec::subtract(block, work_, block, size);
    clamp_1x(block, ceiling(), size, kRestLimits);
    clamp_1x(work_, ceiling(), size, kBassLimits);
    vec::add(block, work_, block, size);
}

int ClipCore::run_final_passes(bool oversample) {
    masks.apply_band_gains();
    float* const block = passes.pass_buffer(0);
    const PassPlan low_band_trial{.passes = kTrialPasses, .no_extra_mask = true};
    const PassPlan whole_trial{.oversample = oversample, .passes = kTrialPasses, .limit_2x = 1, .no_extra_mask = true};
    for (int trial = 0; trial < settings.trial_count(); ++trial) {
        splice.start_trial(block);
        splice.keep_low_band(passes.pass_buffer(passes.run_passes(low_band_trial)), block);
        splice.splice(trial, passes.pass_buffer(passes.run_passes(whole_trial)), block);
    }
    return passes.run_passes({.oversample = oversample,
                              .passes = analysis_.passes,
                              .limit_2x = analysis_.limit_2x,
                              .stage_limit = analysis_.passes,
                              .boost = splice.boost()});
}
