#include <cmath>
#include <complex>
#include <numbers>
#include <numeric>
#include <random>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/idle/modules/PhaseRotator.h"

TEST(PhaseRotator, TurnsPhasesAndKeepsMagnitudes) {
    PhaseRotatorSettings settings;
    ScratchSet scratch;
    std::mt19937 random(1);
    std::uniform_real_distribution<float> level(-10000, 10000);
    for (const int order : {10, 12}) {
        SCOPED_TRACE(order);
        PhaseRotator rotator(settings);
        rotator.sample_rate = 38400;
        rotator.set_fft_order(order);
        rotator.update_table();

        const int size = 1 << order;
        AlignedFloats rows(2 * ScratchPool::kRowFloats);
        for (int i = 0; i < size; ++i) rows[i] = rows[ScratchPool::kRowFloats + i] = level(random);
        std::vector<float> before(rows.data(), rows.data() + size + 2);
        bool direction = false;
        rotator.rotate_channels(scratch, rows.data(), 2, direction);
        EXPECT_TRUE(direction);
        std::vector<float> after(rows.data(), rows.data() + size + 2);
        const auto energy = [size](const std::vector<float>& x) {
            return std::inner_product(x.begin(), x.begin() + size, x.begin(), 0.0);
        };
        EXPECT_NEAR(energy(after) / energy(before), 1, 1e-5);

        fft_forward(before.data(), before.data(), order);
        fft_forward(after.data(), after.data(), order);
        const auto bin = [](const std::vector<float>& x, int k) {
            return std::complex<double>(x[2 * k], x[2 * k + 1]);
        };
        for (int k = 0; k <= size / 2; ++k)
            ASSERT_NEAR(std::abs(bin(after, k)) / std::abs(bin(before, k)), 1, 1e-3) << k;
        EXPECT_NEAR(after[0] / before[0], 1, 1e-5);
        if (order < 11) {
            // Without the ripple the lag is 2 g (1 - c / (f + c - b)) half-turns at the smoothed frequency, which
            // trails by 49 bins.
            const int k = 200;
            const double f = (k - 49) * 38400.0 / size;
            const double lag = std::numbers::pi * 8 * (1 - 1400 / (f + 700));
            EXPECT_NEAR(std::arg(bin(after, k) / bin(before, k) * std::polar(1.0, lag)), 0, 0.05);
        }
    }
}
