#include <gtest/gtest.h>

#include "glisseo/fft/FftEqStage.h"
#include "support/Signals.h"

namespace {

TEST(FftEqStage, AppliesAGainToEachBin) {
    constexpr int kLength = 256 * 40;
    CFftEqStage stage;
    stage.Init(8);
    std::vector<float> gains(static_cast<size_t>(stage.GetBinCount()), 1.0f);
    const std::vector<float> noise = signals::Noise(kLength);
    std::vector<float> out(kLength);
    int latency = 0;
    for (int i = 0; i < kLength; i += stage.GetHopSize())
        stage.Process(&noise[i], &out[i], gains.data(), i ? nullptr : &latency);
    EXPECT_EQ(latency, 768);
    for (int i = 1024; i < kLength; ++i) ASSERT_NEAR(out[i], 1.0607f * noise[i - latency], 1e-4) << i;

    for (size_t bin = 256; bin < gains.size(); ++bin) gains[bin] = 0;
    std::vector<float> tones = signals::Sine(kLength, 3000, 48000);
    const std::vector<float> high = signals::Sine(kLength, 20000, 48000);
    for (int i = 0; i < kLength; ++i) tones[i] += high[i];
    for (int i = 0; i < kLength; i += stage.GetHopSize()) stage.Process(&tones[i], &tones[i], gains.data());
    EXPECT_NEAR(signals::Rms(std::span<const float>(tones).last(4800)), 1.0607 * std::sqrt(0.5), 0.001);
}

}  // namespace
