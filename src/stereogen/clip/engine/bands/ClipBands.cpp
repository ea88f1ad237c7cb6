#include "stereogen/clip/engine/bands/ClipBands.h"

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/clip/engine/masks/SpectrumCrossfade.h"

float ClipBands::edge_offset_hz() const {
    return static_cast<float>(std::clamp(30 * (13 - context_.format.order), 0, 150));
}

void ClipBands::keep_unclipped_bass() {
    std::copy_n(&bass[0], context_.format.size(), &unclipped_[0]);
}

void ClipBands::merge_bass_peaks() {
    if (!context_.settings.bass_peak_merge) return;
    const BlockFormat& format = context_.format;
    const float low_hz = context_.settings.bass_split_low_hz, high_hz = context_.settings.bass_split_high_hz;
    band_limit(format, bass, merged_, BandEdges::below(low_hz, high_hz));
    move_above_crossover(format, unclipped_, merged_, low_hz, high_hz, work_);
    format.forward(bass, bass);
    format.forward(merged_, merged_);
    for (int k = 0; k < format.bins(); ++k) {
        if (vec::power(merged_, k) > vec::power(bass, k)) std::copy_n(merged_ + 2 * k, 2, bass + 2 * k);
    }
    format.inverse(bass, bass);
}

void ClipBands::move_bass_into_midbass() {
    const float split_hz = context_.settings.bass_split_low_hz;
    move_above_crossover(context_.format, bass, midbass, std::max(0.0f, split_hz - 50), split_hz, work_);
}

void ClipBands::return_bass_from_midbass() {
    const ClipCoreSettings& settings = context_.settings;
    const int size = context_.format.size();
    vec::add(bass, midbass, bass, size);
    band_limit(context_.format, midbass, midbass,
               BandEdges::above(settings.bass_split_low_hz, settings.bass_split_high_hz));
    vec::subtract(bass, midbass, bass, size);
}

void ClipBands::cut_mid(const float* spectrum) {
    band_fade(context_.format, spectrum, mid, {mid_edge_hz(), 800, 5000, 6000});
}

void ClipBands::move_midbass_into_mid() {
    move_above_crossover(context_.format, midbass, mid, kMidbassFadeHz - edge_offset_hz(), mid_edge_hz(), work_);
}

void ClipBands::cut_high(const float* spectrum) {
    band_fade(context_.format, spectrum, high, BandEdges::above(5000, 6000));
    move_above_crossover(context_.format, mid, high, 3600, 5000, work_);
}

void ClipBands::keep_unclipped_high() {
    context_.format.forward(high, unclipped_);
}

void ClipBands::restore_lower_highs(float reach) {
    context_.format.forward(high, high);
    crossfade_spectrum(context_, unclipped_, high, {4800 + 4400 * reach, 7000 + 7000 * reach});
    context_.format.inverse(high, high);
}

void ClipBands::split_bass_again() {
    const ClipCoreSettings& settings = context_.settings;
    const int size = context_.format.size();
    vec::add(midbass, bass, midbass, size);
    band_limit(context_.format, midbass, bass,
               BandEdges::below(settings.bass_split_low_hz, settings.bass_split_high_hz));
    vec::subtract(midbass, bass, midbass, size);
}

void ClipBands::sum_midbass_and_mid(float* sum) const {
    vec::add(midbass, mid, sum, context_.format.size());
}

void ClipBands::sum_below_high(float* sum) const {
    sum_midbass_and_mid(sum);
    vec::add(sum, bass, sum, context_.format.size());
}
