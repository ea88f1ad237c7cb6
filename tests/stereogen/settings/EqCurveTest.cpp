#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/settings/EqCurve.h"

namespace {

constexpr float kRate = 48000;
constexpr int kSize = 4096;

std::vector<float> Table(const EqCurve& curve, int size = kSize) {
    std::vector<float> table(size / 2);
    EqCurve::Cache cache;
    EXPECT_TRUE(curve.evaluate(kRate, size, table.data(), false, cache));
    return table;
}

int BinOf(float hz) {
    return static_cast<int>(std::lround(hz * kSize / kRate));
}

}  // namespace

TEST(EqCurve, DrawsEachKindOfBand) {
    struct Case {
        int band, shape_mode;
        float gain_db, hz;
        float below, above;  // far away from the centre, dB
    };
    const Case cases[] = {
        {0, 0, 6, 1000, 0, 0},  {0, 0, -9, 1000, 0, 0}, {4, 1, 6, 1000, 0, 0},
        {4, 1, -9, 1000, 0, 0}, {10, 0, 6, 1000, 6, 0}, {11, 0, -6, 1000, 0, -6},
        {12, 0, 4, 1000, 4, 0}, {12, 1, 4, 1000, 0, 0}, {3, 0, 0.01f, 1000, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << "band " << c.band << ", mode " << c.shape_mode << ", " << c.gain_db
                                        << " dB");
        EqCurve curve;
        curve.settings.enabled = true;
        curve.settings.shape_mode = static_cast<uint8_t>(c.shape_mode);
        curve.settings.gain_db[c.band] = c.gain_db;
        curve.settings.frequency_hz[c.band] = c.hz;
        const std::vector<float> table = Table(curve);
        const bool drawn = std::abs(c.gain_db) > 0.015f && !(c.band == 12 && c.shape_mode == 1);
        EXPECT_NEAR(table[BinOf(c.hz)], drawn ? c.gain_db : 0, 0.15);
        EXPECT_NEAR(table[1], c.below, 0.25);
        EXPECT_NEAR(table[BinOf(20000)], c.above, 0.25);
        for (int k = 1; k < kSize / 2; ++k) ASSERT_LE(std::abs(table[k] - table[k - 1]), 2.0001f) << k;
    }
}

// Owners write curves of their own: 64 points that end at 24 kHz, the bands disabled.
TEST(EqCurve, ReadsAGridThatItsOwnerWrote) {
    EqCurve curve(-2, 64);
    for (int i = 46; i < 64; ++i) curve.grid[i] = 0.5f * static_cast<float>(i - 45);
    ++curve.grid_version;
    const std::vector<float> table = Table(curve);
    EXPECT_EQ(table[BinOf(1000)], 0);
    const double point = std::log(12000.0 / 10) / std::log(2400.0) * 64;
    EXPECT_NEAR(table[BinOf(12000)], 0.5 * (point - 45), 0.02);
}

TEST(EqCurve, WorksOnlyAfterAChange) {
    EqCurve curve;
    std::vector<float> table(kSize / 2), other(kSize / 2);
    EqCurve::Cache cache, other_cache;
    EXPECT_TRUE(curve.evaluate(kRate, kSize, table.data(), false, cache));
    EXPECT_TRUE(curve.evaluate(kRate, kSize, other.data(), false, other_cache)) << "a second table of the same curve";
    EXPECT_FALSE(curve.evaluate(kRate, kSize, table.data(), false, cache));

    curve.settings.enabled = true;
    curve.settings.gain_db[2] = 3;
    EXPECT_TRUE(curve.evaluate(kRate, kSize, table.data(), false, cache));
    EXPECT_FALSE(curve.evaluate(kRate, kSize, table.data(), false, cache));
    curve.clear();
    EXPECT_TRUE(curve.evaluate(kRate, kSize, table.data(), false, cache));
    EXPECT_TRUE(curve.evaluate(kRate / 2, kSize, table.data(), false, cache));
}
