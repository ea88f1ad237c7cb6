#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/modules/filters/SpectralBandFilter.h"
#include "stereogen/modules/filters/StreamFftFilter.h"

namespace {

constexpr double kTwoPi = 2 * std::numbers::pi;

// Gains of the bins as an impulse shows them.
std::vector<double> FrameGains(SpectralBandFilter& filter) {
    ScratchSet scratch;
    AlignedFloats rows(2 * ScratchPool::kRowFloats);
    rows[0] = rows[ScratchPool::kRowFloats] = 1000;
    bool direction = false;
    filter.ShapeFrames(scratch, rows.data(), 2, direction);
    EXPECT_TRUE(std::equal(rows.data(), rows.data() + filter.fft_size, rows.data() + ScratchPool::kRowFloats));
    fft_forward(rows.data(), rows.data(), filter.fft_order);
    std::vector<double> gains;
    for (int k = 0; k <= filter.half_size; ++k) gains.push_back(std::hypot(rows[2 * k], rows[2 * k + 1]) / 1000);
    return gains;
}

}  // namespace

TEST(SpectralBandFilter, ShapesFrames) {
    SpectralBandFilter filter;
    filter.set_fft_order(11);
    filter.sample_rate = 48000;
    const std::vector<double> low_pass = FrameGains(filter);
    EXPECT_NEAR(low_pass[0], 1, 1e-5);
    EXPECT_NEAR(low_pass[843], 1, 1e-5);
    EXPECT_NEAR(low_pass[848], 0.5, 1e-5);
    EXPECT_NEAR(low_pass[852], 0.1, 1e-5);
    EXPECT_LT(*std::max_element(low_pass.begin() + 853, low_pass.end()), 1e-5);

    filter.own_settings.brick_wall = true;
    EXPECT_NEAR(FrameGains(filter)[852], 1, 1e-5);
    filter.own_settings.brick_wall = false;
    filter.own_settings.taper_start_hz = 10000;
    EXPECT_NEAR(FrameGains(filter)[640], 0.5, 1e-2);

    // The 30 Hz edge lies at bin 1.28 here.
    filter.own_settings.hp_on = true;
    struct Case {
        bool half_bin_edge, exact_bin, one_bin_lower;
        double bin0, bin1, bin2;
    };
    for (const Case& c : {Case{false, false, true, 0.07, 0.7, 1}, Case{false, true, false, 0.072, 0.72, 1},
                          Case{false, true, true, 0.72, 1, 1}, Case{true, false, true, 1.1 - 0.9 * 0.78, 1, 1}}) {
        SCOPED_TRACE(testing::Message() << c.half_bin_edge << c.exact_bin << c.one_bin_lower);
        filter.own_settings.half_bin_edge = c.half_bin_edge;
        filter.own_settings.exact_bin = c.exact_bin;
        filter.own_settings.one_bin_lower = c.one_bin_lower;
        const std::vector<double> gains = FrameGains(filter);
        EXPECT_NEAR(gains[0], c.bin0, 1e-4);
        EXPECT_NEAR(gains[1], c.bin1, 1e-4);
        EXPECT_NEAR(gains[2], c.bin2, 1e-4);
    }
}

TEST(SpectralBandFilter, ChangesLengths) {
    SpectralBandFilter filter;
    ScratchSet scratch;
    constexpr int kSize = 4096, kLong = 4 * kSize;
    std::vector<float> samples(kLong + 2);
    for (int i = 0; i < kSize; ++i) samples[i] = static_cast<float>(1000 * std::sin(kTwoPi * 50 * i / kSize));
    filter.ResampleRow(scratch, samples.data(), 12, samples.data(), 14);
    for (int i = 0; i < kLong; i += 7) ASSERT_NEAR(samples[i], 250 * std::sin(kTwoPi * 50 * i / kLong), 1e-3);

    // Back, with a second tone above the cut-off.
    for (int i = 0; i < kLong; ++i) samples[i] += static_cast<float>(100 * std::sin(kTwoPi * 1500 * i / kLong));
    filter.Resample(scratch, samples.data(), 14, samples.data(), 12, 1000, kLong);
    for (int i = 0; i < kSize; i += 7) ASSERT_NEAR(samples[i], 1000 * std::sin(kTwoPi * 50 * i / kSize), 1e-2);
}

TEST(StreamFftFilter, PassesItsBandWithADelayOfOneFrame) {
    constexpr double kRate = 192000;
    struct Case {
        double hz, low, high, gain;
    };
    for (const Case& c : {Case{57000, 54500, 59500, 1}, Case{40000, 54500, 59500, 0}, Case{62000, 54500, 59500, 0},
                          Case{1000, 0, 2430, 1}, Case{5000, 0, 2430, 0}, Case{1000, 2000, 500, 0}}) {
        SCOPED_TRACE(c.hz);
        StreamFftFilter filter;
        filter.sample_rate = kRate;
        filter.lower_edge_hz = static_cast<float>(c.low);
        filter.upper_edge_hz = static_cast<float>(c.high);
        double worst = 0;
        for (int i = 0; i < 5 * 8192; ++i) {
            const double out = filter.Process(static_cast<float>(std::sin(kTwoPi * c.hz / kRate * i)));
            const double expected = c.gain * std::sin(kTwoPi * c.hz / kRate * (i - 8192));
            if (i >= 3 * 8192) worst = std::max(worst, std::abs(out - expected));
        }
        EXPECT_LT(worst, c.gain > 0 ? 2e-3 : 1e-4);
    }
}
