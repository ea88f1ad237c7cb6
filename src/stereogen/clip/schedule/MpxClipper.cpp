#include "stereogen/clip/schedule/MpxClipper.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr float kUsualQuadratureCutOffHz = 16000;
constexpr float kPreclipMidRiseHz = 400;

}  // namespace

void MpxClipper::process_block(const Binding& binding, const ChannelPair& channels, bool oversample) {
    context_.record = &binding.record;
    context_.encoder = &binding.encoder;
    context_.assistant = binding.assistant;
    context_.observer = binding.observer;
    const ClipCoreSettings& settings = context_.settings();
    EncoderSettings& encoder = binding.encoder.settings;
    encoder.quad_cutoff_hz =
        settings.top_frequency_on ? static_cast<float>(settings.top_frequency) : kUsualQuadratureCutOffHz;

    if (settings.composite_only) {
        context_.for_channels([&](ClipCore& core, int c) { core.analyse_block(channels[c], channels[c]); });
    }
    if (!clip_bands(binding.memory, channels, oversample)) return;
    for (ClipCore& core : context_.cores) core.masks.apply_band_gains();
    splice_low_band();

    const BlockAnalysis& analysis = context_.cores[0].analysis();
    const int result =
        loop_.run_iterations({.oversample = oversample,
                              .iterations = analysis.passes,
                              .x16_from = analysis.limit_2x,
                              .stage_limit = analysis.passes,
                              .boost = {context_.cores[0].splice.boost(), context_.cores[1].splice.boost()},
                              .mask_on = encoder.mask_on,
                              .mask_alt = encoder.mask_alt && !encoder.mask_on,
                              .rotate = settings.allow_quadrature > 0 && encoder.rotate_allowed});
    read_output(channels, result);
    binding.encoder.FilterQuadratureOverlap(binding.memory.quadrature_tail, binding.record.turn);
}

// The four-band clip and the pre-clip, in the order that is set. False when the pre-clip is to be listened to: the
// block has ended then.
bool MpxClipper::clip_bands(ClipMemory& memory, const ChannelPair& channels, bool oversample) {
    const ClipCoreSettings& settings = context_.settings();
    const int size = context_.format().size();
    const bool bands_first = settings.bass_protection_on && settings.multiband_first;
    if (bands_first) stages_.process_stages(oversample, memory.mid_im_memory);
    if (settings.preclip_enabled && (settings.composite_only || bands_first)) {  // else the engines have done it
        if (settings.output_difference) {
            for (int c = 0; c < 2; ++c) std::copy_n(context_.pass_buffers(0)[c], size, &before_preclip_[c][0]);
        }
        preclip();
        if (settings.preclip_only || settings.output_difference) {
            read_output(channels, 0);
            if (settings.output_difference) {
                for (int c = 0; c < 2; ++c) vec::subtract(channels[c], before_preclip_[c], channels[c], size);
            }
            return false;
        }
    }
    if (settings.bass_protection_on && !bands_first) stages_.process_stages(oversample, memory.mid_im_memory);
    return true;
}

void MpxClipper::preclip() {
    const ClipCoreSettings& settings = context_.settings();
    context_.for_channels(
        [](ClipCore& core, int) { core.preclip.split(core.passes.pass_buffer(0), kPreclipMidRiseHz); });
    for (const auto band : {&PreClipper::full, &PreClipper::low, &PreClipper::mid}) {
        stages_.clamp({.channels = context_.pair([band](ClipCore& core) -> float* { return core.preclip.*band; }),
                       .level = kClipFullScale * settings.clip_level},
                      !settings.composite_only);
    }
    context_.for_channels([](ClipCore& core, int) {
        float* const block = core.passes.pass_buffer(0);
        if (core.preclip.mixes_in_frames()) return core.preclip.preclip_frames(block);
        const float* const ceiling = core.ceiling();
        core.preclip.preclip_whole_block(
            block, vec::sum_of(core.format().size(), [=](int i) { return std::sqrt(ceiling[i]); }));
    });
}

void MpxClipper::splice_low_band() {
    const ClipCoreSettings& settings = context_.settings();
    for (int trial = 0; trial < settings.trial_count(); ++trial) {
        const int iterations = trial == 2 ? 1 : 3;
        context_.for_channels([](ClipCore& core, int) { core.splice.start_trial(core.passes.pass_buffer(0)); });
        const int low_band = loop_.run_iterations({.iterations = iterations, .no_extra_mask = true});
        for (ClipCore& core : context_.cores) {
            core.splice.keep_low_band(core.passes.pass_buffer(low_band), core.passes.pass_buffer(0));
        }
        const int whole = loop_.run_iterations(
            {.oversample = settings.trial_oversample, .iterations = iterations, .x16_from = 1, .no_extra_mask = true});
        context_.for_channels([&](ClipCore& core, int) {
            core.splice.splice(trial, core.passes.pass_buffer(whole), core.passes.pass_buffer(0));
        });
    }
}

void MpxClipper::read_output(const ChannelPair& channels, int buffer) {
    for (int c = 0; c < 2; ++c) context_.cores[c].read_output(channels[c], buffer);
}
