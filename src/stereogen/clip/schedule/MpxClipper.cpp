#include "stereogen/clip/schedule/MpxClipper.h"

#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/settings/QuadratureUse.h"

void MpxClipper::process_block(const Binding& binding, const ChannelPair& channels) {
    context_.record = &binding.record;
    context_.encoder = &binding.encoder;
    // The encoder filters the quadrature component for the iterations, for the output below and for the peak limiter.
    binding.encoder.settings.quad_cutoff_hz = context_.settings().top_frequency;

    analyse(channels);
    if (context_.settings().bass_protection_on) bands_.process_stages();
    preclip();
    read_output(channels, iterate());
    // The last iteration has done so too. Twice makes the edge steeper.
    if (binding.encoder.quad_used) binding.encoder.FilterQuadrature(kWholeBlock);
}

// What spectrum the result may have. Nothing has driven the block up since the operator's tone, so it is its own
// reference.
void MpxClipper::analyse(const ChannelPair& channels) {
    context_.for_channels([&](ClipCore& core, int c) { core.analyse_block(channels[c], channels[c]); });
}

// Bass and mid-bass that have been clipped apart stay out of the mid band that is clipped on trial here.
void MpxClipper::preclip() {
    const float mid_rise_hz = context_.settings().bass_protection_on ? ClipBands::kMidbassFadeHz : 0;
    context_.for_channels([=](ClipCore& core, int) { core.preclip_block(mid_rise_hz); });
}

int MpxClipper::iterate() {
    const ClipCoreSettings& settings = context_.settings();
    const EncoderSettings& encoder = context_.encoder->settings;
    for (ClipCore& core : context_.cores) core.masks.apply_band_gains();
    return loop_.run_iterations({.iterations = settings.iterations,
                                 .mask_on = encoder.mask_on,
                                 .use_quadrature = UsesQuadrature(settings, encoder)});
}

void MpxClipper::read_output(const ChannelPair& channels, int buffer) {
    context_.for_channels([&](ClipCore& core, int c) { core.read_output(channels[c], buffer); });
}
