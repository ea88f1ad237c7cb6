#include <gtest/gtest.h>

#include "glisseo/filters/MultiBiquad.h"
#include "glisseo/filters/NewBiquad.h"
#include "support/Signals.h"

namespace {

using namespace signals;

// Butterworth high-pass at 225 Hz, 48 kHz; all three coefficients twice as large as they need be.
constexpr BiquadRow kDenominator = {1, 0, 0, 2, 2 * -1.958354, 2 * 0.9592035};
constexpr BiquadRow kNumerator = {0.9793893, 0, 0, 2, -4, 2};

TEST(BiquadCascade, SectionsAndGainsMultiply) {
    const std::array<BiquadRow, 5> denominators = {kDenominator, kDenominator, kDenominator, kDenominator,
                                                   kDenominator};
    const std::array<BiquadRow, 5> numerators = {kNumerator, kNumerator, kNumerator, kNumerator, kNumerator};
    for (const int order : {2, 5, 6, 8, 10}) {  // odd orders lose the half section
        SCOPED_TRACE(order);
        const int sections = order / 2;
        std::vector<float> response(48000);
        response[0] = 1;
        CNewBiquad filter;
        filter.Load(denominators.data(), numerators.data(), 3, order);
        filter.SetGain(2);
        filter.Process(response.data(), response.data(), 100);
        filter.Process(response.data() + 100, response.data() + 100, 47900);
        const std::span<const float> impulse(response);
        EXPECT_NEAR(Db(std::abs(ResponseAt(impulse, 225, 48000)) / 2), -3.01 * sections, 0.01 * sections);
        EXPECT_NEAR(Db(std::abs(ResponseAt(impulse, 10000, 48000)) / 2), 0, 0.01 * sections);
    }
}

TEST(MultiBiquad, IntegersAreTruncatedAndSaturated) {
    CMultiBiquad filter;
    std::vector<int32_t> samples = {5, -5, 2000000000, -2000000000};
    const std::vector<int32_t> original = samples;
    filter.Process(samples.data(), samples.data(), 4);
    EXPECT_EQ(samples, original);  // nothing loaded
    const BiquadRow plain = {1, 0, 0, 1, 0, 0};
    filter.Load(&plain, &plain, 1.5, 2);
    filter.Process(samples.data(), samples.data(), 4);
    EXPECT_EQ(samples, (std::vector<int32_t>{7, -7, INT32_MAX, INT32_MIN}));
}

}  // namespace
