#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/composite/NarrowOutput.h"
#include "nfprocbase/audio/rates/NfPbAudioSRC.h"

namespace {

constexpr int kBlock = 1000, kRate = 192000, kLimit = 8126464;

// The highest sample of a composite behind a device's converter. It is clipped so hard that the harmonics which the
// low-pass takes away have held a good part of its peaks down.
double FindPeak(int deviceRateHz, bool isMinded) {
    CNarrowOutput output;
    output.Restart(deviceRateHz);
    CNfPbAudioSRC converters;
    converters.Init(deviceRateHz);
    CNfPbAudioASIO_SRC converter(kBlock, *converters.GetConverter(2, deviceRateHz == 96000 ? 1 : 0));
    std::vector<int32_t> composite(kBlock), pilot(kBlock), scratch(kBlock);
    int32_t highest = 0;
    for (int i = 0; i < kRate; ++i) {
        const double wave = 2 * std::sin(2 * std::numbers::pi * 5100 * i / kRate);
        composite[i % kBlock] = static_cast<int32_t>(kLimit * std::clamp(wave, -1.0, 1.0));
        if (i % kBlock != kBlock - 1) continue;
        if (isMinded) output.Process(composite.data(), pilot.data(), kBlock, kLimit);
        converter.Process(composite.data(), kBlock, scratch.data());
        const int left = kBlock * (deviceRateHz / 1000) / (kRate / 1000);
        for (int k = 0; k < left; ++k) highest = std::max(highest, std::abs(composite[k]));
    }
    return static_cast<double>(highest) / kLimit;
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
    output.Restart(kRate);
    std::vector<int32_t> composite(kBlock, 2 * kLimit), pilot(kBlock, 1);
    output.Process(composite.data(), pilot.data(), kBlock, kLimit);
    EXPECT_EQ(composite, std::vector<int32_t>(kBlock, 2 * kLimit));
    EXPECT_EQ(pilot, std::vector<int32_t>(kBlock, 1));
}

}  // namespace
