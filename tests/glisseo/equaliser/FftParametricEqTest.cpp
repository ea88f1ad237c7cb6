#include <algorithm>
#include <chrono>
#include <thread>

#include <gtest/gtest.h>

#include "glisseo/Signals.h"
#include "glisseo/equaliser/FftParametricEq.h"

namespace {

using namespace signals;

constexpr double kRate = 48000;
constexpr int kOrder = 12, kBlock = 1 << kOrder;

std::vector<float> ImpulseResponse(CFftParametricEq& equaliser) {
    std::vector<float> response(2 * kBlock);
    response[0] = 1;
    equaliser.ProcessChannelFloat(response.data(), 0, kBlock);
    equaliser.ProcessChannelFloat(response.data() + kBlock, 0, kBlock);
    return response;
}

struct Point {
    double frequency, db;
};
struct Curve {
    FftEqBand band;
    std::vector<Point> points;
};

// Bands keep their shape up to the highest frequencies, whatever way they run. One above the range is moved into it.
TEST(FftParametricEq, CurvesOfBands) {
    const std::vector<Curve> curves = {
        {{0, 1000, 1, kEqPeaking, FftEqBand::kZeroPhase}, {{20, 0}, {1000, 0}, {20000, 0}}},
        {{6, 1000, 1, kEqPeaking, FftEqBand::kZeroPhase}, {{1000, 6}, {100, 0}, {10000, 0}}},
        {{6, 1000, 1, kEqPeaking, FftEqBand::kForward}, {{1000, 6}, {707.1, 3}, {1414.2, 3}}},
        {{-9, 16000, 1, kEqPeaking, FftEqBand::kForward}, {{16000, -9}, {100, 0}}},
        {{8, 4000, 1, kEqHighShelf, FftEqBand::kBackward}, {{50, 0}, {4000, 4}, {20000, 8}}},
        {{12, 30000, 0.1f, kEqPeaking, FftEqBand::kForward}, {{19998, 12}, {10000, 0}}},
    };
    for (const Curve& curve : curves) {
        CFftParametricEq equaliser;
        equaliser.InitSimple(static_cast<int>(kRate), 1, kOrder, true);
        equaliser.bands[3] = curve.band;
        equaliser.Update();
        const std::vector<float> response = ImpulseResponse(equaliser);
        std::vector<float> magnitudes(kBlock / 2 + 1);
        equaliser.GetMagnitudeResponse(magnitudes);
        for (const auto& [frequency, db] : curve.points) {
            SCOPED_TRACE(testing::Message()
                         << curve.band.gainDb << " dB at " << curve.band.frequency << ", point " << frequency);
            EXPECT_NEAR(Db(std::abs(ResponseAt(std::span<const float>(response), frequency, kRate))), db, 0.1);
            const auto bin = static_cast<size_t>(std::lround(frequency / kRate * kBlock));
            EXPECT_NEAR(Db(magnitudes[bin]), db, 0.2);
        }
    }
}

// Zero-phase bands leave nothing but a delay, which lies half a sample behind the middle of the block.
TEST(FftParametricEq, ZeroPhaseResponseIsSymmetric) {
    CFftParametricEq equaliser;
    equaliser.InitSimple(static_cast<int>(kRate), 1, kOrder, true);
    equaliser.bands[0] = {6, 1000, 1, kEqPeaking};
    equaliser.bands[1] = {-12, 200, 0.5f, kEqPeaking};
    equaliser.Update();
    EXPECT_EQ(equaliser.GetActiveBandCount(), 2);
    const std::vector<float> response = ImpulseResponse(equaliser);
    for (int i = 0; i < kBlock / 2; ++i) ASSERT_NEAR(response[kBlock / 2 - i], response[kBlock / 2 + 1 + i], 1e-5) << i;
}

// In calls of any length the audio comes out whole, also after the length changes, from this thread or another.
class FftParametricEqStreamTest : public testing::TestWithParam<bool> {};

TEST_P(FftParametricEqStreamTest, CallsOfAnyLength) {
    constexpr int kShortBlock = 256, kLength = 48000;
    CFftParametricEq equaliser;
    equaliser.InitSimple(static_cast<int>(kRate), 2, 8, GetParam());
    for (const int length : {480, 32, 1000}) {
        SCOPED_TRACE(length);
        std::vector<int32_t> left = ToInt(Sine(kLength, 1000, kRate, 1e6)),
                             right = ToInt(Sine(kLength, 3000, kRate, 1e6));
        for (int i = 0; i + length <= kLength; i += length) {
            void* const buffers[] = {left.data() + i, right.data() + i};
            equaliser.ProcessInPlace(buffers, length);
            if (!GetParam()) std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        // Whatever the delay is, the sines go on without a gap: x[n + 1] + x[n - 1] = 2 cos(w) x[n].
        const auto firstSound =
            std::ranges::find_if(left, [](int32_t x) { return std::abs(x) > 10000; }) - left.begin();
        EXPECT_LT(firstSound, GetParam() ? length + 2 * kShortBlock : 20000);
        const auto end = static_cast<size_t>(kLength / length * length - 1);
        const double left2Cos = 2 * std::cos(2 * std::numbers::pi * 1000 / kRate);
        const double right2Cos = 2 * std::cos(2 * std::numbers::pi * 3000 / kRate);
        for (auto i = static_cast<size_t>(firstSound) + 2 * kShortBlock; i < end; ++i) {
            ASSERT_NEAR(left[i + 1] + left[i - 1], left2Cos * left[i], 10) << i;
            ASSERT_NEAR(right[i + 1] + right[i - 1], right2Cos * right[i], 10) << i;
        }
    }
    EXPECT_EQ(equaliser.GetDropCount(), 0);
}

INSTANTIATE_TEST_SUITE_P(Threads, FftParametricEqStreamTest, testing::Values(true, false));

TEST(FftParametricEq, LeavesAudioAlone) {
    CFftParametricEq equaliser;
    equaliser.InitSimple(static_cast<int>(kRate), 1, 10, true);
    std::vector<float> samples(512, 0.5f);
    equaliser.ProcessChannelFloat(samples.data(), 0, 512);  // not a whole block
    equaliser.SetSkipWhenFlat(true);
    void* const buffer = samples.data();
    equaliser.ProcessInPlace(&buffer, 512);
    EXPECT_EQ(samples, std::vector<float>(512, 0.5f));
}

}  // namespace
