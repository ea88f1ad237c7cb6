#include <complex>

#include "glisseo/mixing/DownMixSurround2.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

using Complex = std::complex<double>;
using Operation = void (CDownMixSurround2::*)(const CDownMixSurround2::Channels&, int);

constexpr int kRate = 48000;
constexpr int kLength = 4800;
constexpr double kFrequency = 1000;

// Gains of one channel to left and right, with their phases.
std::array<Complex, 2> Measure(Operation operation, size_t channel, int delay) {
    Rows rows(5, std::vector<int32_t>(2 * kLength));
    rows[channel] = signals::ToInt(signals::Sine(2 * kLength, kFrequency, kRate, 4000000));
    const std::vector<int32_t> input = rows[channel];
    CDownMixSurround2 mixer;
    mixer.SetSampleWidth(24);
    for (int done = 0; done < 2 * kLength; done += 100) {
        const std::vector<int32_t*> at = Pointers(rows, done);
        (mixer.*operation)({at[0], at[1], at[2], at[3], at[4]}, 100);
    }
    const auto response = [](const std::vector<int32_t>& samples, int offset) {
        return signals::ResponseAt(std::span(samples).subspan(static_cast<size_t>(kLength + offset) - 1200, 2400),
                                   kFrequency, kRate);
    };
    return {response(rows[0], delay) / response(input, 0), response(rows[1], delay) / response(input, 0)};
}

}  // namespace

TEST(DownMixSurround2, MixesByItsMatrices) {
    constexpr double k = std::numbers::sqrt2 / 2, a = 0.8165, b = 0.5774;
    constexpr Complex j(0, 1);
    const struct {
        const char* name;
        Operation operation;
        int delay;
        Complex left[2], right[2];  // of left and right surround
    } cases[] = {
        {"LtRt", &CDownMixSurround2::LtRt, 639, {-j * k, -j * k}, {j * k, j * k}},
        {"LtRtAlt", &CDownMixSurround2::LtRtAlt, 0, {-k, -k}, {k, k}},
        {"LtRt2", &CDownMixSurround2::LtRt2, 639, {-j * a, -j * b}, {j * b, j * a}},
        {"LtRt2Alt", &CDownMixSurround2::LtRt2Alt, 0, {-a, -b}, {b, a}},
        {"LoRo", &CDownMixSurround2::LoRo, 0, {k, 0}, {0, k}},
        {"LoRo90", &CDownMixSurround2::LoRo90, 639, {j * k, 0}, {0, j * k}},
    };
    for (const auto& each : cases) {
        const std::array<Complex, 2> expected[] = {
            {1, 0}, {0, 1}, {k, k}, {each.left[0], each.right[0]}, {each.left[1], each.right[1]}};
        for (size_t channel = 0; channel < 5; ++channel) {
            const auto gains = Measure(each.operation, channel, each.delay);
            for (size_t side = 0; side < 2; ++side)
                EXPECT_LT(std::abs(gains[side] - expected[channel][side]), 0.001)
                    << each.name << ", channel " << channel << ", side " << side << ": " << gains[side];
        }
    }
}

TEST(DownMixSurround2, LimitsToTheSampleWidth) {
    std::vector<int32_t> loud(10, -30000), left = loud, right = loud;
    CDownMixSurround2().LoRo({left.data(), right.data(), loud.data(), loud.data(), loud.data()}, 10);
    EXPECT_EQ(left, std::vector<int32_t>(10, -32768));
}
