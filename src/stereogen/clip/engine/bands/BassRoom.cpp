#include "stereogen/clip/engine/bands/BassRoom.h"

#include <utility>

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

float mid_weight(const ClipCoreSettings& settings) {
    return std::max(1e-4f, settings.bass_mid_weight);
}

}  // namespace

void BassRoom::measure(const float* spectrum) {
    const ClipCoreSettings& settings = context_.settings;
    const float mid_level = measure_mids(spectrum);
    const float load = mid_weight(settings) * mid_level / kClipFullScale;
    plain_factor_ = std::max(1e-5f, vec::bounded(1 - load, settings.protection_threshold, settings.clip_threshold));
    share_among_segments(load);
    lowest_ = plain_factor_;
    highest_ = std::max(1e-5f, settings.clip_threshold);
    if (settings.deep_bass_peak_check) yield_to_lopsided_bass(spectrum, mid_level);
}

// Each segment keeps the larger of its energies so far and those of band_. Returns the energy of all of band_.
float BassRoom::add_to_segments() {
    const int length = context_.format.size() / segments();
    float total = 0;
    for (int segment = 0; segment < segments(); ++segment) {
        const float* const band = band_ + segment * length;
        const float* const weight = context_.bass_weight + segment * length;
        const float energy = vec::energy(band, length);
        const float unwindowed =
            vec::sum_of(length, [=](int i) { return band[i] * weight[i] * (band[i] * weight[i]); });
        segment_energy_[segment] = std::max(segment_energy_[segment], energy);
        unwindowed_energy_[segment] = std::max(unwindowed_energy_[segment], unwindowed);
        total += energy;
    }
    return total;
}

float BassRoom::measure_mids(const float* spectrum) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    constexpr BandEdges kMids{400, 600, 5000, 6000};
    const float treble_gain = settings.bass_high_weight / mid_weight(settings);
    const bool treble_counts_more = settings.bass_high_weight >= settings.bass_mid_weight;
    segment_energy_ = unwindowed_energy_ = {};
    band_fade(format, spectrum, band_, kMids, treble_counts_more ? treble_gain : 0);
    float energy = add_to_segments();
    if (!treble_counts_more) {
        band_fade(format, spectrum, band_, BandEdges::above(kMids.rise_from, kMids.rise_to));
        energy = std::max(energy, treble_gain * treble_gain * add_to_segments());
    }
    return std::sqrt(energy / vec::sum(context_.ceiling, format.size()));
}

void BassRoom::share_among_segments(float load) {
    const ClipCoreSettings& settings = context_.settings;
    const int count = segments();
    if (count > 2) {  // at the ends of the block there is too little left to undo the window
        unwindowed_energy_[0] = unwindowed_energy_[1];
        unwindowed_energy_[count - 1] = unwindowed_energy_[count - 2];
    }
    const float loudest = std::max(1.0f, vec::largest(segment_energy_.data(), count));
    const float range = settings.clip_threshold - plain_factor_;
    for (int segment = 0; segment < count; ++segment) {
        const float factor = 1 - load * settings.bass_segment_weight * std::sqrt(unwindowed_energy_[segment] / loudest);
        segment_allowance_[segment] = range > 0 ? vec::unit((factor - plain_factor_) / range) : 0;
    }
}

// Bass that swings further to one side is clipped on that side only, which modulates the mids more audibly.
void BassRoom::yield_to_lopsided_bass(const float* spectrum, float mid_level) {
    const ClipCoreSettings& settings = context_.settings;
    const int size = context_.format.size();
    band_fade(context_.format, spectrum, band_, BandEdges::below(150, 200));
    float* const bass = band_;
    const float* const ceiling = context_.ceiling;
    for (int i = 0; i < size; ++i) bass[i] /= 0.9f * ceiling[i] + 0.1f;
    const float up = std::max(1.0f, vec::largest(bass, size));
    const float down = vec::largest_of(size, -1, [=](int i) { return -bass[i]; });

    const DeepBassPeaks now{std::max(up, down), std::min(up, down)};
    const DeepBassPeaks before =
        std::exchange(*context_.memory->deep_bass_peaks.visit(context_.block_record->turn), now);
    const float larger = std::min(1.05f * std::min(now.larger, before.larger), std::max(now.larger, before.larger));
    const float symmetry = std::min(1.0f, std::max(now.smaller, before.smaller) / larger + 0.025f);
    const float audibility = std::min(1.0f, mid_level / 4096);
    const float scale = vec::bounded(1.025f - audibility * (1 - symmetry), 0.5f, 1);
    const float least = std::min(settings.protection_threshold, settings.clip_threshold);
    highest_ = std::max(highest_ * scale, least);
    lowest_ = std::max(lowest_ * scale, least);
}
