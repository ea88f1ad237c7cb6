#include "stereogen/clip/schedule/MultibandClipper.h"

#include <algorithm>

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/clip/engine/masks/MaskLimit.h"

namespace {

constexpr int kHighRounds = 5, kMostMidbassRounds = 2;
constexpr float kRoomBetweenSamples = 0.95f;

}  // namespace

void MultibandClipper::process_stages() {
    const ClipCoreSettings& settings = context_.settings();
    transform();
    clip_bass(settings.bass_passes);
    clip_midbass(std::min(settings.bass_passes, kMostMidbassRounds));
    clip_mid(settings.mid_passes);

    const Band high = high_band(kRoomBetweenSamples);
    cut_high();
    shape_high(high, kHighRounds);
    limit_high(high);
    join();
}

MultibandClipper::Band MultibandClipper::band(BlockArray ClipBands::*member, float level) const {
    return {.channels = context_.pair([=](ClipCore& core) -> float* { return core.bands.*member; }), .level = level};
}

MultibandClipper::Band MultibandClipper::high_band(float level) const {
    return {.channels = context_.pair([](ClipCore& core) -> float* { return core.bands.high; }),
            .level = kClipFullScale * context_.settings().high_level * level};
}

void MultibandClipper::transform() {
    context_.for_channels(
        [&](ClipCore& core, int c) { core.format().forward(core.passes.pass_buffer(0), spectra_[c]); });
}

// Clips and cleans in turn, and ends with a clamp.
void MultibandClipper::clip_in_rounds(const Band& band, int rounds) {
    const auto last = static_cast<float>(std::max(1, rounds - 1));
    for (int round = 0; round < rounds; ++round) {
        clip(band, {.iteration = round + 1, .progress = static_cast<float>(round) / last});
        clean(band);
    }
    clamp(band);
}

void MultibandClipper::clip_bass(int rounds) {
    context_.for_channels([&](ClipCore& core, int c) {
        analyse_bass(core, spectra_[c]);
        core.bands.keep_unclipped_bass();
    });
    Band bass = band(&ClipBands::bass);
    bass.ceilings = context_.pair([](ClipCore& core) -> float* { return core.bass.bass_clip_image; });
    clip_in_rounds(bass, rounds);
    context_.for_channels([](ClipCore& core, int) { core.bands.merge_bass_peaks(); });
}

void MultibandClipper::clip_midbass(int rounds) {
    context_.for_channels([](ClipCore& core, int) { core.bands.move_bass_into_midbass(); });
    clip_in_rounds(band(&ClipBands::midbass, kClipFullScale * context_.settings().midbass_level), rounds);
    context_.for_channels([](ClipCore& core, int) { core.bands.return_bass_from_midbass(); });
}

void MultibandClipper::clip_mid(int rounds) {
    const Band mid = band(&ClipBands::mid);
    context_.for_channels([&](ClipCore& core, int c) { core.bands.cut_mid(spectra_[c]); });
    measure_intermodulation();
    context_.for_channels([](ClipCore& core, int) { core.bands.move_midbass_into_mid(); });
    for (int round = 0; round < rounds; ++round) {
        if (round > 0) clean(mid);
        clamp(mid);
    }
}

void MultibandClipper::cut_high() {
    context_.for_channels([&](ClipCore& core, int c) { core.bands.cut_high(spectra_[c]); });
}

// After each clamp the lower part of the band is restored, less far up from round to round.
void MultibandClipper::shape_high(const Band& high, int rounds) {
    context_.for_channels([](ClipCore& core, int) { core.bands.keep_unclipped_high(); });
    for (int round = 0; round < rounds; ++round) {
        clamp(high);
        const float remaining = 1 - static_cast<float>(round) / static_cast<float>(std::min(rounds, kHighRounds - 1));
        context_.for_channels([=](ClipCore& core, int) { core.bands.restore_lower_highs(remaining); });
    }
}

void MultibandClipper::limit_high(const Band& high) {
    clamp_composite(high);
    clean_high(high);
    clamp_composite(high);
}

void MultibandClipper::clean_high(const Band& high) {
    context_.for_channels([&](ClipCore& core, int c) {
        const BlockFormat& format = core.format();
        float* const channel = high.channels[c];
        format.forward(channel, channel);
        limit_to_mask(channel, core.masks.spectral_mask, format.bins(), 1, true);
        band_fade(format, channel, channel, BandEdges::above(core.bands.mid_edge_hz(), 1000));
    });
}

void MultibandClipper::sum_below_high() {
    const int size = context_.format().size();
    const ChannelPair channels = context_.pass_buffers(0);
    context_.for_channels([&](ClipCore& core, int c) {
        core.bands.split_bass_again();
        core.bands.sum_below_high(channels[c]);
    });
    float high_energy = 0, rest_energy = 0;
    for (size_t c = 0; c < context_.cores.size(); ++c) {
        high_energy += vec::energy(context_.cores[c].bands.high, size);
        rest_energy += vec::energy(channels[c], size);
    }
    for (ClipCore& core : context_.cores) core.masks.gains.yield_to_dull_treble(high_energy, rest_energy);
}

void MultibandClipper::join() {
    const ChannelPair channels = context_.pass_buffers(0), sum{sum_[0], sum_[1]};
    sum_below_high();
    context_.for_channels([&](ClipCore& core, int c) { std::copy_n(channels[c], core.format().size(), sum[c]); });
    try_with_high(sum, context_.pair([](ClipCore& core) -> float* { return core.combiner.high_with_bass; }));
    context_.for_channels([&](ClipCore& core, int c) { core.bands.sum_midbass_and_mid(sum[c]); });
    try_with_high(sum, context_.pair([](ClipCore& core) -> float* { return core.combiner.high_without_bass; }));

    clamp({.channels = channels, .level = kClipFullScale * context_.settings().midbass_level});
    context_.for_channels([&](ClipCore& core, int c) { core.combiner.combine_bands(spectra_[c], channels[c]); });
}

// Finds what the high band changes in the clipped sum of some other bands. The sum is left clipped.
void MultibandClipper::try_with_high(const ChannelPair& sum, const ChannelPair& change) {
    const int size = context_.format().size();
    context_.for_channels([&](ClipCore& core, int c) { vec::add(sum[c], core.bands.high, change[c], size); });
    clamp_sum(change, true);
    clamp_sum(sum, false);
    context_.for_channels([&](ClipCore&, int c) { vec::subtract(change[c], sum[c], change[c], size); });
}

void MultibandClipper::analyse_bass(ClipCore& core, const float* spectrum) {
    core.bass.cut_midbass(spectrum);
    core.bass.analyse_bass();
}

void MultibandClipper::clip(const Band& band, const ClipRound& round) {
    context_.for_channels([&](ClipCore& core, int c) {
        const float* const ceiling = band.ceilings[c] ? band.ceilings[c] : core.ceiling();
        core.clipper.clip_to_ceiling_1x(band.channels[c], ceiling, band.level, round);
    });
}

void MultibandClipper::clean(const Band& band) {
    context_.for_channels([&](ClipCore& core, int c) { core.masks.clean(band.channels[c]); });
}

void MultibandClipper::clamp(const Band& band) {
    context_.for_channels([&](ClipCore& core, int c) {
        const float* const ceiling = band.ceilings[c] ? band.ceilings[c] : core.ceiling();
        core.clipper.clamp(band.channels[c], ceiling, band.level);
    });
}

void MultibandClipper::clamp_composite(const Band& band) {
    passes_.clip_pass_x4_rows4({.channels = band.channels, .level = band.level});
}

void MultibandClipper::clamp_sum(const ChannelPair& sum, bool) {
    clamp_composite({.channels = sum});
}

// Takes the allowance back that the mids would not hide.
void MultibandClipper::measure_intermodulation() {
    context_.for_channels([](ClipCore& core, int) {
        const IntermodulationSums sums = core.intermodulation.measure(core.intermodulation.bass_load());
        core.masks.gains.yield_to_intermodulation(sums.ratio());
    });
}
