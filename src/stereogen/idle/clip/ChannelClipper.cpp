#include "stereogen/idle/clip/ChannelClipper.h"

#include <cmath>

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr int kTrialPasses = 3, kAdaptivePasses = 3;
constexpr float kSoftPassLevel = 1.1f;

}  // namespace

ChannelClipper::ChannelClipper(ClipCore& core) : core_(core) {}

bool ChannelClipper::process_block(const float* input, const float* reference, float* output, bool oversample) {
    float* const block = core_.passes.pass_buffer(0);
    const int size = context_.format.size();
    clipper_.end_block();  // in case the last one was given up half way
    splice_.reset();
    core_.analyse_block(input, reference);
    if (settings_.bass_protection_on && settings_.multiband_first) bands_.multiband_clip(oversample);
    if (preclip_wanted()) {
        if (settings_.output_difference) std::copy_n(block, size, &work_[0]);
        run_preclip(block);
        if (settings_.preclip_only || settings_.output_difference) {
            core_.read_output(output, 0);
            if (settings_.output_difference) vec::subtract(output, work_, output, size);
            return true;
        }
    }
    if (settings_.bass_protection_on && !settings_.multiband_first) bands_.multiband_clip(oversample);

    if (settings_.skip_passes) {
        core_.read_output(output, 0);
        return false;
    }
    if (settings_.separate_bass_clip) clip_bass_separately(block);
    if (settings_.stop_before_passes) return false;
    core_.read_output(output, run_final_passes(oversample));
    clipper_.end_block();
    return false;
}

void ChannelClipper::multiband_clip(bool final) {
    bands_.multiband_clip(final);
}

// After a four-band clip that the composite clipper finishes, the pre-clip is left to it as well.
bool ChannelClipper::preclip_wanted() const {
    const bool left_to_composite =
        settings_.stop_before_passes && settings_.bass_protection_on && settings_.multiband_first;
    return settings_.preclip_enabled && !settings_.separate_bass_clip && !left_to_composite;
}

void ChannelClipper::run_preclip(float* block) {
    PreClipper& preclip = core_.preclip;
    if (preclip.mixes_in_frames()) return core_.preclip_block(0);
    preclip.split(block, 0);
    preclip.clip_bands();
    preclip.preclip_whole_block(block, vec::sum(context_.ceiling, context_.format.size()));
}

void ChannelClipper::clip_bass_separately(float* block) {
    constexpr ClipLimits kBassLimits{24000, 24000}, kRestLimits{30000, 30000};
    const int size = context_.format.size();
    band_limit(context_.format, block, work_, BandEdges::below(125, 300));
    vec::subtract(block, work_, block, size);
    clamp_1x(block, context_.ceiling, size, kRestLimits);
    clamp_1x(work_, context_.ceiling, size, kBassLimits);
    vec::add(block, work_, block, size);
}

int ChannelClipper::run_final_passes(bool oversample) {
    core_.masks.apply_band_gains();
    float* const block = core_.passes.pass_buffer(0);
    const Run low_band_trial{{.passes = kTrialPasses, .stage_limit = 0, .no_extra_mask = true}};
    const Run whole_trial{low_band_trial, oversample, 1};
    for (int trial = 0; trial < settings_.trial_count(); ++trial) {
        splice_.start_trial(block);
        splice_.keep_low_band(core_.passes.pass_buffer(run_passes(low_band_trial)), block);
        splice_.splice(trial, core_.passes.pass_buffer(run_passes(whole_trial)), block);
    }
    return run_passes({{.passes = std::max(0, settings_.extra_passes) + 2, .boost = splice_.boost()},
                       oversample,
                       settings_.passes_at_lower_rate()});
}

int ChannelClipper::run_passes(const Run& wanted) {
    Run run = wanted;
    if (settings_.adaptive_clip) run.passes = kAdaptivePasses;
    const int soft_passes = settings_.soft_passes + settings_.extra_soft_passes;
    const int blended_passes = settings_.prioritize_mids ? 1 : 0;
    const bool limit_highs = settings_.bass_protection_on && !settings_.adaptive_clip;
    if (soft_passes > 0) core_.blender.keep_original(core_.passes.pass_buffer(0));

    int buffer = 0;
    iteration_ = 0;
    for (int pass = -soft_passes - blended_passes; pass < run.passes; ++pass) {
        const bool blended = settings_.prioritize_mids && pass == -1;
        float* const block = core_.passes.pass_buffer(buffer);
        core_.masks.spread_mask(pass);
        if (blended) core_.blender.keep_mids(block);
        if (limit_highs && pass >= 1 && pass < settings_.highs_split_passes) core_.segments.limit_highs(block, 5500);
        clip(block, pass, run);
        buffer = clean(pass, buffer, run);
        if (blended) {
            core_.blender.give_mids_back(core_.passes.pass_buffer(buffer));
        } else if (pass < 0) {
            core_.blender.fade_to_original(core_.passes.pass_buffer(buffer), pass);
        }
        taps.show(pass, core_.passes.pass_buffer(buffer));
    }
    return buffer;
}

// An oversampled clip leaves the spectrum in the block.
void ChannelClipper::clip(float* block, int pass, const Run& run) {
    const float level = pass < 0 ? kSoftPassLevel * kClipFullScale : kClipFullScale;
    const float* const ceiling = context_.ceiling;
    const int order = context_.format.order;
    const int remaining = run.passes - std::max(pass, 0);
    const float fold_depth = settings_.foldback_depth / std::pow(1.5f, static_cast<float>(remaining));
    const float fold_floor = (1 - fold_depth) * level;

    if (run.oversample && pass >= 0 && pass < run.limit_2x) {
        const bool fold_back = fold_depth >= 0.0025f && (pass >= 4 || remaining <= 6);
        fft_upsample(block, order, 2);
        clipper_.clip_to_ceiling_2x(block, ceiling, level / 2,
                                    fold_back ? std::optional(fold_floor / 2) : std::nullopt);
        fft_downsample(block, order, 2, true);
        return;
    }
    iteration_ = pass == 0 ? 1 : iteration_ + 1;
    const IdleClipRound round{
        {.iteration = iteration_, .progress = static_cast<float>(std::max(pass - 1, 0)) / std::max(run.passes - 2, 1)},
        kWholeBlock,
        false,
        fold_floor};
    if (run.oversample) {
        fft_upsample(block, order, 4);
        clipper_.clip_to_ceiling(block, ceiling, level / 4, round);
        fft_downsample(block, order, 4, true);
    } else {
        clipper_.clip_to_ceiling_1x(block, ceiling, level, round);
    }
}

// After a separate clip of the bass only the last pass is cleaned frame by frame.
int ChannelClipper::clean(int pass, int buffer, const Run& run) {
    PassPlan plan = run;
    plan.no_extra_mask |= settings_.adaptive_clip;
    const int last = std::min(run.stage_limit, run.passes) - 1;
    if (settings_.separate_bass_clip && pass != last) plan.stage_limit = pass;
    return core_.passes.pass_cleanup(pass, buffer, plan, run.oversample);
}
