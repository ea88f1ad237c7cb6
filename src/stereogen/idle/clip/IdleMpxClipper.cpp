#include "stereogen/idle/clip/IdleMpxClipper.h"

#include <algorithm>
#include <cmath>

#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/settings/QuadratureUse.h"

namespace {

constexpr float kUsualQuadratureCutOffHz = 16000;
constexpr float kPreclipMidRiseHz = 400;

}  // namespace

void IdleMpxClipper::process_block(const Binding& binding, const ChannelPair& channels, bool oversample) {
    context_.record = &binding.record;
    context_.encoder = &binding.encoder;
    context_.assistant = binding.assistant;
    if (binding.assistant) binding.encoder.prepare_halves();
    loop_.observer = binding.observer;
    const ClipCoreSettings& settings = context_.settings();
    EncoderSettings& encoder = binding.encoder.settings;
    const bool low_passed = settings.top_frequency < ClipCoreSettings().top_frequency;
    encoder.quad_cutoff_hz = low_passed ? settings.top_frequency : kUsualQuadratureCutOffHz;

    if (settings.composite_only) {
        context_.for_channels([&](ClipCore& core, int c) { core.analyse_block(channels[c], channels[c]); });
    }
    if (!clip_bands(binding.memory, channels, oversample)) return;
    for (ClipCore& core : context_.cores) core.masks.apply_band_gains();
    for (LowBandSplice& splice : splices_) splice.reset();
    splice_low_band();

    const int result = loop_.run_variant({{.iterations = std::max(0, settings.extra_passes) + 2,
                                           .mask_on = encoder.mask_on,
                                           .use_quadrature = UsesQuadrature(settings, encoder)},
                                          oversample,
                                          settings.passes_at_lower_rate(),
                                          {},
                                          {splices_[0].boost(), splices_[1].boost()},
                                          encoder.mask_alt && !encoder.mask_on});
    read_output(channels, result);
    binding.encoder.FilterQuadratureOverlap(binding.memory.quadrature_tail, binding.record.turn);
}

// The four-band clip and the pre-clip, in the order that is set. False when the pre-clip is to be listened to: the
// block has ended then.
bool IdleMpxClipper::clip_bands(ClipMemory& memory, const ChannelPair& channels, bool oversample) {
    const ClipCoreSettings& settings = context_.settings();
    const int size = context_.format().size();
    const bool bands_first = settings.bass_protection_on && settings.multiband_first;
    if (bands_first) bands_.process_stages(oversample, memory.mid_im_memory);
    if (settings.preclip_enabled && (settings.composite_only || bands_first)) {  // else the engines have done it
        for (int c = 0; c < 2; ++c) std::copy_n(context_.pass_buffers(0)[c], size, &before_preclip_[c][0]);
        preclip();
        if (settings.preclip_only || settings.output_difference) {
            read_output(channels, 0);
            if (settings.output_difference) {
                for (int c = 0; c < 2; ++c) vec::subtract(channels[c], before_preclip_[c], channels[c], size);
            }
            return false;
        }
    }
    if (settings.bass_protection_on && !bands_first) bands_.process_stages(oversample, memory.mid_im_memory);
    return true;
}

void IdleMpxClipper::preclip() {
    const ClipCoreSettings& settings = context_.settings();
    context_.for_channels(
        [](ClipCore& core, int) { core.preclip.split(core.passes.pass_buffer(0), kPreclipMidRiseHz); });
    if (settings.composite_only) {
        for (const auto band : {&PreClipper::full, &PreClipper::low, &PreClipper::mid}) {
            passes_.clip_pass_x4_rows4(
                {.channels = context_.pair([band](ClipCore& core) -> float* { return core.preclip.*band; }),
                 .level = kClipFullScale * settings.clip_level});
        }
    } else {
        context_.for_channels([](ClipCore& core, int) { core.preclip.clip_bands(); });
    }
    context_.for_channels([](ClipCore& core, int) {
        float* const block = core.passes.pass_buffer(0);
        if (core.preclip.mixes_in_frames()) return core.preclip.preclip_frames(block);
        const float* const ceiling = core.ceiling();
        core.preclip.preclip_whole_block(
            block, vec::sum_of(core.format().size(), [=](int i) { return std::sqrt(ceiling[i]); }));
    });
}

void IdleMpxClipper::splice_low_band() {
    const ClipCoreSettings& settings = context_.settings();
    for (int trial = 0; trial < settings.trial_count(); ++trial) {
        const int iterations = trial == 2 ? 1 : 3;
        const PassPlan clean_up{.stage_limit = 0, .no_extra_mask = true};
        context_.for_channels([&](ClipCore& core, int c) { splices_[c].start_trial(core.passes.pass_buffer(0)); });
        const int low_band = loop_.run_variant({{.iterations = iterations}, false, 0, clean_up});
        context_.for_channels([&](ClipCore& core, int c) {
            splices_[c].keep_low_band(core.passes.pass_buffer(low_band), core.passes.pass_buffer(0));
        });
        const int whole = loop_.run_variant({{.iterations = iterations}, settings.trial_oversample, 1, clean_up});
        context_.for_channels([&](ClipCore& core, int c) {
            splices_[c].splice(trial, core.passes.pass_buffer(whole), core.passes.pass_buffer(0));
        });
    }
}

void IdleMpxClipper::read_output(const ChannelPair& channels, int buffer) {
    for (int c = 0; c < 2; ++c) context_.cores[c].read_output(channels[c], buffer);
}
