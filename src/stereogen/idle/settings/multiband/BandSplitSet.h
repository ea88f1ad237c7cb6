#pragma once

#include <array>
#include <optional>

#include "stereogen/idle/settings/multiband/BandControls.h"

// What a multiband stage has for all its bands together.
struct BandSplitTuning {
    static constexpr int kMaxBands = 9;
    using PerBand = std::array<float, kMaxBands>;
    using Quad = std::array<float, 4>;

    static constexpr PerBand all(float v) { return {v, v, v, v, v, v, v, v, v}; }

    bool on = false;
    int32_t gain_mode = 1;
    int32_t band_count = 5;
    std::array<float, 3> scale_values{1, 1, 1};
    float band_weight = 0.54f;
    PerBand range_a = all(12), range_b = all(12);
    std::array<float, kMaxBands - 1> crossovers_hz{60, 150, 500, 2000, 10000, 12000, 15000, 20000};
    float upper_edge_hz = 22000;
    PerBand gains_a = all(1), gains_b = all(1);
    Quad level_quad{1, 1, 1, 1};
    std::array<Quad, 2> quads{{{1, 1, 1, 1}, {1, 1, 1, 1}}};
    std::array<float, 3> level_triple{1, 1, 1};
    std::array<float, 3> band_values{0.4f, 0, 0};
    std::array<float, 2> band_levels{0.71f, 0.71f};
    PerBand ratios = all(0.75f);
    bool fine_bands = false;
    int32_t count = 20;
    std::array<PerBand, kMaxBands> mixing{};               // the defaults make it the identity
    std::array<bool, kMaxBands> enables_a{}, enables_b{};  // the defaults set them
    int32_t history_length = 4, block_length = 512;
    PerBand limits_a = all(2.5f), limits_b = all(3), limits_c = all(2), limits_d = all(0.5f);
    PerBand offsets{-1.5f, -0.5f, -0.5f, -1, -2, -4, -4, -4, -4};
    PerBand limits_e = all(8);
    std::array<float, 2> trailer{3, 0};
    std::array<float, 3> trims{0.71f, 0.71f, 0.71f};
};

// The settings of a multiband stage with up to nine bands. The selectors choose one of a few tunings.
struct BandSplitSet : BandSplitTuning {
    struct Selectors {
        bool nine_band = false;
        int32_t mode = 2;  // 1 or 2
        bool gain_controls = false, limit_controls = true;
        bool seven_band = false;
        bool bass_family = false, three_band_bass = false;
        bool single_band = false;
    };

    struct Band {
        BandCore core;
        std::optional<BandGainControl> gain;
        std::optional<BandLimitControl> limit;
    };

    static BandSplitSet Create(const Selectors& selectors);

    void ApplyDefaults();    // also switches the set off
    void ApplyWideTuning();  // four bands; after the defaults

    Selectors selectors;
    std::array<Band, kMaxBands> bands;

private:
    void place_bands();
    void tune_nine_bands();
};
