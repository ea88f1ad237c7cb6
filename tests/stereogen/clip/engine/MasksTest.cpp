#include <algorithm>

#include <gtest/gtest.h>

#include "EngineBench.h"
#include "stereogen/clip/engine/masks/ReferenceLimiter.h"
#include "stereogen/clip/engine/masks/SpectrumCrossfade.h"

namespace {

using Bench = EngineBench;
constexpr BlockFormat kMaskFormat;

std::vector<float> Spectrum(std::vector<float> block) {
    block.resize(kMaskFormat.size() + 2);
    kMaskFormat.forward(block.data(), block.data());
    return block;
}

// The block's mask over its own magnitudes, by bin.
std::vector<float> Allowance(Bench& bench, const std::vector<float>& signal) {
    const std::vector<float> block = bench.Windowed(signal), spectrum = Spectrum(block);
    bench.core.begin_block(bench.binding);
    bench.core.analyse_block(block.data(), block.data());
    std::vector<float> allowance(kMaskFormat.bins());
    for (int k = 0; k < kMaskFormat.bins(); ++k) {
        allowance[k] = bench.core.masks.spectral_mask[k] / vec::magnitude(spectrum.data(), k);
    }
    return allowance;
}

TEST(AllowedSpectrum, FillsGapsOfLoudNoiseOnlyAndEndsAtTheTopFrequency) {
    Bench bench;
    bench.core.settings.top_frequency = 12000;
    const int first = kMaskFormat.bin(400), top = kMaskFormat.bin(12000);

    const std::vector<float> loud = Allowance(bench, Bench::Signal(12, {}, 1));
    const auto [least, most] = std::minmax_element(loud.begin() + first, loud.begin() + top + 1);
    EXPECT_NEAR(*least, 1, 1e-4);
    EXPECT_NEAR(*most, 1 + std::sqrt(0.5), 1e-3);
    EXPECT_EQ(*std::max_element(loud.begin() + top + 1, loud.end()), 0);

    const std::vector<float> quiet = Allowance(bench, Bench::Signal(12, {}, 0.003f));
    EXPECT_NEAR(*std::max_element(quiet.begin() + first, quiet.end()), 1, 1e-4);
}

TEST(AllowedSpectrum, HasRoomForOddBassHarmonicsBelowTheCorner) {
    const struct {
        float strength, corner_hz;
        double least_db, most_db;
    } cases[] = {{1, 150, -26, -10}, {0.5f, 150, -32, -16}, {1, 80, -200, -60}, {0, 150, -200, -60}};
    for (const auto& c : cases) {
        Bench bench;
        bench.core.settings.bass_shape_strength = c.strength;
        bench.core.settings.bass_shape_frequency = c.corner_hz;
        const double third_db = Bench::LevelDb(bench.Run(Bench::Signal(15, {{60, 2}})), 180);
        EXPECT_GT(third_db, c.least_db) << c.strength << " " << c.corner_hz;
        EXPECT_LT(third_db, c.most_db) << c.strength << " " << c.corner_hz;
    }
}

TEST(AllowedSpectrum, EmphasisAppliesToNoiseButNotBetweenTones) {
    Bench bench;
    const std::vector<float> emphasis(kMaskFormat.bins(), 2),
        signal = Bench::Signal(12, {{3000, 0.5}, {3300, 0.5}}, 0.003f);
    bench.binding.high_frequency_edge = emphasis.data();
    const int between = kMaskFormat.bin(3150), far = kMaskFormat.bin(10000);
    EXPECT_NEAR(Allowance(bench, signal)[far], 3, 0.01);
    EXPECT_NEAR(Allowance(bench, signal)[between], 1, 0.01);
    bench.core.settings.phat_mids = true;
    EXPECT_NEAR(Allowance(bench, signal)[between], 3, 0.01);
    bench.core.settings.high_frequency_edge_on = false;
    EXPECT_NEAR(Allowance(bench, signal)[far], 1, 0.01);
}

TEST(AllowedSpectrum, BandGainsWeighAllThreeResolutions) {
    Bench bench;
    AllowedSpectrum& masks = bench.core.masks;
    Allowance(bench, Bench::Signal(12, {}, 1));
    const std::pair<float*, BlockFormat> rows[] = {{masks.spectral_mask, kMaskFormat},
                                                   {masks.frame_masks.row(20), masks.frame_masks.grid.format()},
                                                   {masks.short_frame_masks.row(6), {10, Bench::kRate}}};
    for (const auto& [row, format] : rows) std::fill_n(row, format.bins(), 1.0f);
    masks.gains = {2, 3, 5};
    masks.apply_band_gains();
    for (const auto& [row, format] : rows) {
        for (const auto& [hz, gain] : {std::pair{150.0f, 2.0}, {450, 2.8}, {1500, 3}, {5100, 4.1}, {19200, 5}}) {
            EXPECT_NEAR(row[format.bin(hz)], gain, 0.05) << format.order << " " << hz;
        }
    }
}

TEST(Maskers, NeighboursComeDownWithAPeakThatWasTurnedDown) {
    Bench bench;
    Allowance(bench, Bench::Signal(12, {}));
    std::vector<float> spectrum(kMaskFormat.size() + 2);
    for (int k = 0; k < kMaskFormat.bins(); ++k) spectrum[2 * k] = k == 200 || k == 1000 ? 1000 : 100;
    bench.core.maskers.find(spectrum.data(), 1);
    spectrum[2 * 200] = spectrum[2 * 1000] = 500;
    bench.core.maskers.limit_neighbours(spectrum.data());
    EXPECT_NEAR(spectrum[2 * 202], 50, 1);
    EXPECT_NEAR(spectrum[2 * 200], 500, 1);
    EXPECT_EQ(spectrum[2 * 210], 100) << "out of reach";
    EXPECT_EQ(spectrum[2 * 1002], 100) << "above 4.5 kHz";
}

TEST(SpectrumCrossfade, KeepsTheClippedSpectrumWhereItIsWanted) {
    ClipCoreSettings settings;
    const ClipContext context{.settings = settings};
    std::vector<float> unclipped(kMaskFormat.size() + 2);
    std::fill(unclipped.begin() + 2 * kMaskFormat.bin(15000), unclipped.end(), 2.0f);
    FadeRange low;
    const auto clipped_share = [&](float hz) {
        std::vector<float> spectrum = unclipped;
        for (float& part : spectrum) part += 0.1f;
        crossfade_spectrum(context, unclipped.data(), spectrum.data(), {4800, 7200}, low);
        return 10 * (spectrum[2 * kMaskFormat.bin(hz)] - unclipped[2 * kMaskFormat.bin(hz)]);
    };
    EXPECT_EQ(clipped_share(50), 0);
    EXPECT_NEAR(clipped_share(6000), 0.5, 0.01);
    EXPECT_NEAR(clipped_share(8000), 1, 1e-4);
    low = {100, 200};
    EXPECT_NEAR(clipped_share(50), 1, 1e-4);
    EXPECT_EQ(clipped_share(1000), 0);
    settings.prepass_fade_mode = 3;
    EXPECT_NEAR(clipped_share(8000), 0, 1e-4);
    EXPECT_NEAR(clipped_share(17000), 1, 1e-4);
}

TEST(ReferenceLimiter, TakesOutWhatTheReferenceLacks) {
    const Bench bench;
    const std::vector<float> reference = bench.Windowed(Bench::Signal(12, {{900, 0.5}}));
    const std::vector<float> dirty = bench.Windowed(Bench::Signal(12, {{900, 0.5}, {7500, 0.1}}));
    const std::vector<float> dirty_spectrum = Spectrum(dirty);
    const auto change_db = [&](const std::vector<float>& audio, float hz) {
        const int bin = kMaskFormat.bin(hz);
        return signals::Db(vec::magnitude(Spectrum(audio).data(), bin) / vec::magnitude(dirty_spectrum.data(), bin));
    };
    ReferenceLimiter limiter;
    for (const ReferenceLimiter::Options options :
         {ReferenceLimiter::Options{}, {.analyse = false}, {.frame_order = 7, .single_pass = true}}) {
        std::vector<float> audio = dirty;
        limiter.spectral_limit_long(kMaskFormat, audio.data(), reference.data(), options);
        EXPECT_NEAR(change_db(audio, 900), 0, 0.05);
        EXPECT_LT(change_db(audio, 7500), -60);
    }

    std::vector<float> audio = dirty;
    const float half_the_intruder = vec::magnitude(dirty_spectrum.data(), kMaskFormat.bin(7500)) / 2;
    limiter.spectral_limit_short(kMaskFormat, audio.data(), reference.data(), 1, {0, 2048, half_the_intruder});
    EXPECT_NEAR(change_db(audio, 7500), -6, 0.05);
}

}  // namespace
