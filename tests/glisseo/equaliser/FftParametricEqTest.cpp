#include <algorithm>
#include <atomic>
#include <chrono>
#include <optional>
#include <thread>

#include <gtest/gtest.h>

#include "glisseo/equaliser/FftParametricEq.h"
#include "support/Signals.h"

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

// A sine in calls of one length. Returns where it begins to come out, after checking that it goes on without a gap:
// x[n + 1] + x[n - 1] = 2 cos(w) x[n]. None when the worker was late.
std::optional<int> StreamSines(CFftParametricEq& equaliser, int callLength, int pauseMs) {
    constexpr int kLength = 24000;
    const int drops = equaliser.GetDropCount();
    std::vector<int32_t> channels[] = {ToInt(Sine(kLength, 1000, kRate, 1e6)), ToInt(Sine(kLength, 3000, kRate, 1e6))};
    int end = 0;
    for (; end + callLength <= kLength; end += callLength) {
        void* const buffers[] = {channels[0].data() + end, channels[1].data() + end};
        equaliser.ProcessInPlace(buffers, callLength);
        if (pauseMs > 0) std::this_thread::sleep_for(std::chrono::milliseconds(pauseMs));
    }
    if (equaliser.GetDropCount() != drops) return {};
    const auto isSound = [](int32_t x) { return std::abs(x) > 10000; };
    const auto first = static_cast<int>(std::ranges::find_if(channels[0], isSound) - channels[0].begin());
    if (first > kLength / 2) return {};
    for (const size_t channel : {0, 1}) {
        const std::vector<int32_t>& x = channels[channel];
        const double factor = 2 * std::cos(2 * std::numbers::pi * (channel == 0 ? 1000 : 3000) / kRate);
        for (auto i = static_cast<size_t>(first + 2 * equaliser.GetBlockLength()); i + 1 < static_cast<size_t>(end);
             ++i)
            if (std::abs(x[i + 1] + x[i - 1] - factor * x[i]) > 10) ADD_FAILURE() << "gap at " << i;
    }
    return first;
}

TEST(FftParametricEq, StreamsInCallsOfAnyLength) {
    CFftParametricEq equaliser;
    equaliser.InitSimple(static_cast<int>(kRate), 2, 8, true);
    for (const int length : {480, 32, 1000}) {
        SCOPED_TRACE(length);
        const std::optional<int> begin = StreamSines(equaliser, length, 0);
        ASSERT_TRUE(begin);
        EXPECT_LT(*begin, length + 2 * equaliser.GetBlockLength());
    }
}

TEST(FftParametricEq, StreamsThroughItsWorker) {
    CFftParametricEq equaliser;
    equaliser.InitSimple(static_cast<int>(kRate), 2, 8, false);
    for (const int length : {480, 160}) {
        SCOPED_TRACE(length);
        bool wasInTime = false;  // a busy machine gets more time with each try
        for (int pauseMs = 1; pauseMs <= 1024 && !wasInTime; pauseMs *= 2) {
            equaliser.Reset();
            wasInTime = StreamSines(equaliser, length, pauseMs).has_value();
        }
        EXPECT_TRUE(wasInTime);
    }
}

// A slider moves all the time; the tone far below it keeps its level in every block.
TEST(FftParametricEq, ChangesWhileAudioRuns) {
    CFftParametricEq equaliser;
    equaliser.InitSimple(static_cast<int>(kRate), 1, 10, true);
    std::atomic<bool> stop{false};
    std::thread owner([&] {
        for (int i = 0; !stop; ++i) {
            equaliser.bands[0] = {static_cast<float>(i % 13), 15000, 0.5f, kEqPeaking};
            equaliser.Update();
        }
    });
    std::vector<float> tone = Sine(1024 * 300, 750, kRate);
    for (size_t start = 0; start < tone.size(); start += 1024) {
        equaliser.ProcessChannelFloat(&tone[start], 0, 1024);
        if (start < 2048) continue;
        EXPECT_NEAR(Rms(std::span<const float>(tone).subspan(start, 1024)), std::sqrt(0.5), 0.005);
    }
    stop = true;
    owner.join();
}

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

TEST(FftParametricEq, DesignsRecursiveBandsForItsOwnerAtTheirOwnRate) {
    CFftParametricEq equaliser;
    equaliser.Init({.sampleRate = 48000, .bandCount = 2, .iirDesign = true, .iirSampleRate = 96000});
    EXPECT_FALSE(equaliser.IsAnyIirBandActive());
    equaliser.bands = {{.gainDb = 6, .frequency = 3000}, {.gainDb = 9, .frequency = 3000, .enabled = false}};
    equaliser.Update();
    EXPECT_TRUE(equaliser.IsAnyIirBandActive());
    std::vector<float> response(kBlock);
    response[0] = 1;
    for (CBiQuadMC& band : equaliser.GetIirBands()) band.channels[1].Process(response.data(), kBlock);
    EXPECT_NEAR(Db(std::abs(ResponseAt<float>(response, 3000, 96000))), 6, 0.01);
}

}  // namespace
