#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/composite/NarrowOutput.h"
#include "nfprocbase/audio/rates/NfPbAudioSRC.h"

namespace {

constexpr int kNarrowBlock = 1000, kCompositeRate = 192000, kFullPeak = 8126464;

// The highest sample of a composite behind a device's converter. It is clipped so hard that the harmonics which the
// low-pass takes away have held a good part of its peaks down.
double FindPeak(int deviceRateHz, bool isMinded) {
    CNarrowOutput output;
    output.Restart(deviceRateHz);
    CNfPbAudioSRC converters;
    converters.Init(deviceRateHz);
    CNfPbAudioASIO_SRC converter(kNarrowBlock, *converters.GetConverter(2, deviceRateHz == 96000 ? 1 : 0));
    std::vector<int32_t> composite(kNarrowBlock), pilot(kNarrowBlock), scratch(kNarrowBlock);
    int32_t highest = 0;
    for (int i = 0; i < kCompositeRate; ++i) {
        const double wave = 2 * std::sin(2 * std::numbers::pi * 5100 * i / kCompositeRate);
        composite[i % kNarrowBlock] = static_cast<int32_t>(kFullPeak * std::clamp(wave, -1.0, 1.0));
        if (i % kNarrowBlock != kNarrowBlock - 1) continue;
        if (isMinded) output.Process(composite.data(), pilot.data(), kNarrowBlock, kFullPeak);
        converter.Process(composite.data(), kNarrowBlock, scratch.data());
        const int left = kNarrowBlock * (deviceRateHz / 1000) / (kCompositeRate / 1000);
        for (int k = 0; k < left; ++k) highest = std::max(highest, std::abs(composite[k]));
    }
    return static_cast<double>(highest) / kFullPeak;
}

TEST(NarrowOutput, HoldsThePeaksOfWhatASlowDeviceCarries) {
    for (const int rate : {48000, 96000}) {
        EXPECT_GT(FindPeak(rate, false), 1.02) << rate;
        const double peak = FindPeak(rate, true);
        EXPECT_LT(peak, 1) << rate;
        EXPECT_GT(peak, 0.97) << rate;
    }
}

TEST(NarrowOutput, ChangesNothingAtTheFullRate) {
    CNarrowOutput output;
    output.Restart(kCompositeRate);
    std::vector<int32_t> composite(kNarrowBlock, 2 * kFullPeak), pilot(kNarrowBlock, 1);
    output.Process(composite.data(), pilot.data(), kNarrowBlock, kFullPeak);
    EXPECT_EQ(composite, std::vector<int32_t>(kNarrowBlock, 2 * kFullPeak));
    EXPECT_EQ(pilot, std::vector<int32_t>(kNarrowBlock, 1));
}

}  // namespace
