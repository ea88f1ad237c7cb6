#include "glisseo/dynamics/Noisegate.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int kSecond = 48000;

// What becomes of a constant sample while the detector has this level.
double GainDb(CNoisegate& gate, int32_t detectorLevel) {
    std::vector<int32_t> samples(10 * kSecond, 1000000), detector(samples.size(), detectorLevel);
    int32_t* const channel = samples.data();
    gate.Process(&channel, 1, detector.data(), 1024, static_cast<int>(samples.size()));
    return signals::Db(samples.back() / 1000000.0);
}

}  // namespace

TEST(Noisegate, ExpandsDownToItsFloor) {
    CNoisegate gate;
    gate.SetThreshold(-10);
    const int32_t threshold = gate.GetThreshold();
    EXPECT_EQ(threshold, 10321 * 32);
    EXPECT_NEAR(GainDb(gate, 2 * threshold), 0, 0.01);
    EXPECT_NEAR(GainDb(gate, 0), -24.1, 0.1);
    gate.floorFraction = 256;
    EXPECT_NEAR(GainDb(gate, 0), -48.2, 0.1);
    EXPECT_NEAR(GainDb(gate, threshold), 0, 0.1);  // opens again
    EXPECT_NEAR(GainDb(gate, threshold / 2), -12, 0.5);
}

TEST(Noisegate, OpensAndClosesInItsTimes) {
    CNoisegate gate;
    gate.SetThreshold(-10);
    // Samples until the gain has gone 63 % of its way after a step of the detector.
    const auto timeOf = [&](int32_t detectorLevel) {
        CNoisegate settled = gate;
        GainDb(settled, detectorLevel);
        const int32_t end = settled.GetGain(), way = std::abs(gate.GetGain() - end);
        int samples = 0;
        for (int32_t none = 0, *channel = &none; std::abs(gate.GetGain() - end) > 0.37 * way; ++samples)
            gate.Process(&channel, 1, &detectorLevel, 1024, 1);
        GainDb(gate, detectorLevel);
        return samples;
    };
    const int32_t threshold = gate.GetThreshold();
    GainDb(gate, threshold);
    EXPECT_NEAR(timeOf(threshold / 4 * 3), 4337, 50);
    EXPECT_NEAR(timeOf(0), 2564, 50);
    EXPECT_NEAR(timeOf(threshold), 175, 5);
}

// The gain of an automatic level control can lift the detector far beyond 32 bits.
TEST(Noisegate, StaysOpenForAnyOver) {
    CNoisegate gate;
    std::vector<int32_t> samples(kSecond, 0x600000);
    int32_t* const channel = samples.data();
    gate.Process(&channel, 1, std::vector<int32_t>(kSecond, 0x600000).data(), 1 << 20, kSecond);
    EXPECT_NEAR(samples.back(), 0x600000, 0x600000 / 1000);
}

TEST(Noisegate, SoundsTheSameInAnyBlocks) {
    std::vector<int32_t> fading = signals::ToInt(signals::Noise(kSecond, 300000));
    for (size_t i = 0; i < fading.size(); ++i) fading[i] = static_cast<int32_t>(fading[i] / (1 + i / 3000));
    ExpectSameInAnyBlocks({fading}, 1, [] {
        return [gate = CNoisegate()](int32_t** in, int32_t** out, int count) mutable {
            std::copy_n(in[0], count, out[0]);
            gate.Process(out, 1, in[0], 1024, count);
        };
    });
}
