#include "stereogen/idle/clip/IdlePasses.h"

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"

IdlePasses::IdlePasses(const CompositeContext& context)
    : CompositePasses(context),
      clippers_{IdleCeilingClipper(context.cores[0].context()), IdleCeilingClipper(context.cores[1].context())} {}

bool IdlePasses::run(const Pass& pass, const Form& form) {
    if (!context_.assistant) return CompositePasses::run(pass, form);
    const WindowMasks& windows = *context_.record->window_masks;
    const float* const limits = pass.limits ? pass.limits : windows.window;
    const float* const half_limits = pass.half_limits ? pass.half_limits : windows.window_edged;

    Pass halves = pass;
    for (int c = 0; c < 2 && form.quadrature_only; ++c) {  // the seams would change the channels
        halves.channels[c] = copies_[c];
        std::copy_n(pass.channels[c], context_.format().size(), halves.channels[c]);
    }
    if (pass.use_quadrature) context_.encoder->quad_used = true;  // before two threads would both say so
    seams_.blend_half_edges(halves.channels, context_.format().order, *context_.encoder, pass.use_quadrature);
    context_.assistant->share(
        [&](int half) { run_part(half == 0 ? kFirstHalf : kSecondHalf, halves, form, half_limits, false); });
    seams_.repair_seam(halves.channels, limits, pass.level);
    return false;
}

// Keeps left and right themselves under a limit, for receivers that have no more headroom than that.
void IdlePasses::clip_channels(BlockPart part, const Pass& pass, const float* limits) {
    if (context_.settings().band_limit_at_4x == 0) return;
    const float level = pass.level / 4 * context_.settings().clip_level_4x;
    const IdleClipRound round{{.iteration = pass.round, .progress = pass.progress}, part};
    const PartRange range(part, context_.format().order);
    for (int c = 0; c < 2; ++c) {
        const float* const spectrum = band_limited_spectrum(range, c);
        fft_inverse(spectrum, upsampled_[c] + 4 * range.begin, range.order + 2, range.size / 2 + 1);
        clippers_[c].clip_to_ceiling(upsampled_[c], limits, level, round);
    }
}
