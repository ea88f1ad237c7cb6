#include "stereogen/idle/settings/multiband/BandSplitSet.h"

#include <initializer_list>

namespace {

// Sets one value in the cores of the lowest bands.
void set_cores(BandSplitSet& set, float BandCore::*field, std::initializer_list<float> values) {
    auto band = set.bands.begin();
    for (const float value : values) (band++)->core.*field = value;
}

struct FineGains {
    float g5, g19, g22, g23, g24, g25, g27;
};

constexpr FineGains kFineGains[BandSplitSet::kMaxBands] = {
    {4.0f, 0.88f, 0.0157f, 2.5f, 0.15f, 0.01f, 0.15f}, {3.0f, 0.88f, 0.0078f, 2.6f, 0.3f, 0.02f, 0.15f},
    {2.5f, 0.88f, 0.0062f, 2.7f, 0.4f, 0.03f, 0.13f},  {2.0f, 0.88f, 0.0044f, 2.5f, 0.5f, 0.04f, 0.1f},
    {1.5f, 0.88f, 0.004f, 2.4f, 0.6f, 0.05f, 0.1f},    {1.2f, 0.86f, 0.0032f, 2.3f, 0.7f, 0.06f, 0.1f},
    {0.9f, 0.84f, 0.0028f, 2.1f, 0.8f, 0.07f, 0.13f},  {0.7f, 0.82f, 0.0024f, 1.9f, 0.85f, 0.08f, 0.33f},
    {0.5f, 0.80f, 0.0018f, 1.7f, 0.9f, 0.09f, 0.5f}};

}  // namespace

BandSplitSet BandSplitSet::Create(const Selectors& selectors) {
    BandSplitSet set;
    set.selectors = selectors;
    for (Band& band : set.bands) {
        if (selectors.gain_controls)
            band.gain.emplace().Init(selectors.nine_band ? BandGainControl::kFine : 2, band.core);
        if (selectors.limit_controls)
            band.limit.emplace().Attach(band.core, selectors.bass_family, selectors.single_band);
    }
    set.ApplyDefaults();
    return set;
}

void BandSplitSet::ApplyDefaults() {
    static_cast<BandSplitTuning&>(*this) = {};
    gain_mode = selectors.limit_controls ? 2 : selectors.mode;
    for (int i = 0; i < kMaxBands; ++i) {
        Band& band = bands[i];
        if (band.gain) band.gain->Init(band.gain->kind, band.core);
        if (band.limit) band.limit->ApplyDefaults(band.core);
        mixing[i][i] = 1;
        enables_a[i] = enables_b[i] = true;
    }
    if (selectors.limit_controls) bands[0].limit->l16 = 16, bands[1].limit->l16 = 8, bands[2].limit->l16 = 6;

    place_bands();
    if (selectors.nine_band) tune_nine_bands();
    if (selectors.single_band) band_values = {0, 0, 2.81f};
    if (selectors.single_band || selectors.bass_family) band_weight = 0, block_length = 0;
    if (selectors.bass_family) {
        range_a = range_b = all(12);
        scale_values = {16384, 1, 1.0f / 4096};
        ratios = all(0.7f);
        level_quad.back() = 1000;
        history_length = 0;
    }
}

void BandSplitSet::place_bands() {
    if (selectors.single_band) {
        band_count = 1;
        crossovers_hz = {30, 2000};
        upper_edge_hz = 0;
        range_a = range_b = all(6);
    } else if (selectors.seven_band) {
        band_count = 7;
        crossovers_hz = {40, 130, 330, 860, 2240, 5800, 15000, 20000};
        for (Band& band : bands) {
            BandCore& core = band.core;
            core.c3 = 0.6f, core.c4 = 1.875f, core.mode_value = 1, core.c5 = 1000, core.c6 = 1;
        }
        set_cores(*this, &BandCore::c3, {1.8f, 1.2f});
        set_cores(*this, &BandCore::c4, {5.625f, 3.75f});
    } else if (selectors.bass_family && selectors.three_band_bass) {
        band_count = 3;
        crossovers_hz = {59, 96, 250, 500, 750, 1000, 1250, 1500};
        upper_edge_hz = 1750;
        set_cores(*this, &BandCore::length, {33140, 32768});
    } else if (selectors.bass_family) {
        crossovers_hz = {68, 350, 1410, 4530, 10000, 12000, 15000, 20000};
        set_cores(*this, &BandCore::length, {33140, 32768, 27260, 14980, 8520});
    }
}

void BandSplitSet::tune_nine_bands() {
    fine_bands = true;
    band_count = 9;
    crossovers_hz = {26, 59, 131, 296, 677, 1575, 3471, 7388};
    upper_edge_hz = 14765;
    band_weight = 0.44f;
    band_values.front() = 0.2f;
    band_levels.fill(0.61f);
    if (!selectors.gain_controls) return;
    for (int i = 0; i < kMaxBands; ++i) {
        bands[i].core.core_mode = 0;
        bands[i].core.c6 = 0;
        BandGainControl& gain = *bands[i].gain;
        const FineGains& fine = kFineGains[i];
        gain.g5 = fine.g5, gain.g16 = 0.2f, gain.g19 = fine.g19, gain.g21 = 0, gain.g22 = fine.g22;
        gain.g23 = fine.g23, gain.g24 = fine.g24, gain.g25 = fine.g25, gain.g27 = fine.g27;
    }
}

void BandSplitSet::ApplyWideTuning() {
    band_count = 4;
    crossovers_hz = {52, 355, 1160, 8800, 15000, 16000, 17000, 18000};
    upper_edge_hz = 19000;
    range_a = range_b = all(12);
    scale_values[0] = 1, scale_values[1] = 3;
    band_values.front() = 0;
    set_cores(*this, &BandCore::long_limit, {35000, 46000, 46000, 48000});
    for (Band& band : bands) {
        BandCore& core = band.core;
        core.length = 8192, core.c2 = 10, core.c3 = 4, core.c4 = 500, core.core_mode = 9, core.c5 = 1000;
        if (band.limit) band.limit->l21 = true;
    }
    if (bands[3].limit) bands[3].limit->l20 = 2;
}
