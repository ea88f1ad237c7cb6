#include <algorithm>
#include <vector>

#include <gtest/gtest.h>

#include "nfprocbase/audio/asio/ASIOSampleConversion.h"

using enum platform::SoundSampleType;

namespace {

int32_t Input(platform::SoundSampleType type, int32_t word, ChannelScale scale, int gain) {
    int32_t result = 0;
    ConvertDriverInput(type, &word, &result, 1, scale, gain, 0);
    return result;
}

TEST(SampleConversion, InputsComeAtTheChannelsScale) {
    EXPECT_EQ(Input(Int32With24, 0x800000, ChannelScale::Bits24, kUnityChannelGain), -8388608);
    EXPECT_EQ(Input(Int32With24, 0x800000, ChannelScale::Bits16, kUnityChannelGain), -32768);
    EXPECT_EQ(Input(Int32, -256 * 1000, ChannelScale::Bits24, kUnityChannelGain), -1000);
    EXPECT_EQ(Input(Int16, -1000, ChannelScale::Bits24, kUnityChannelGain / 2), -128000);
    // Rounding and dither are worth up to nine steps at 24 bits.
    EXPECT_NEAR(Input(Int32, 0x40000000, ChannelScale::Bits24, kUnityChannelGain / 2), 1 << 21, 5);
    EXPECT_NEAR(Input(Int32With24, 0x400000, ChannelScale::Bits16, kUnityChannelGain / 2), 1 << 13, 1);
}

// Converts the same value until the gain has settled.
int32_t SettledOutput(platform::SoundSampleType type, int32_t value, ChannelScale scale, int gain, int32_t& state) {
    const std::vector<int32_t> source(48000, value);
    std::vector<int32_t> result(48000);
    ConvertDriverOutput(type, source.data(), result.data(), 48000, scale, gain, state);
    return result.back();
}

TEST(SampleConversion, OutputGainGlidesAndComesBackToAnExactCopy) {
    int32_t state = kUnityRampState;
    EXPECT_EQ(SettledOutput(Int32, 1234, ChannelScale::Bits16, 0x4000, state), 1234 << 15);
    EXPECT_NEAR(SettledOutput(Int32, 1234567, ChannelScale::Bits24, 0x8000, state), 1234567 << 8, 1 << 14);

    std::vector<int32_t> source(1000, 1234567), result(1000);
    ConvertDriverOutput(Int32, source.data(), result.data(), 1000, ChannelScale::Bits24, 0x8000, state);
    EXPECT_EQ(std::count(result.begin(), result.end(), 1234567 << 8), 1000);

    ConvertDriverOutput(Int32, source.data(), result.data(), 1000, ChannelScale::Bits24, 0, state);
    for (size_t i = 1; i < result.size(); ++i) {
        ASSERT_LT(result[i], result[i - 1]);
        ASSERT_LT(result[i - 1] - result[i], result[0] / 1500);
    }
}

TEST(SampleConversion, OverloadIsLimitedInsteadOfWrapped) {
    for (const int gain : {0x8000, 0x7000}) {
        int32_t state = kUnityRampState;
        EXPECT_GT(SettledOutput(Int32, 40000, ChannelScale::Bits16, gain, state), 0x6FFF0000);
        state = kUnityRampState;
        EXPECT_LT(SettledOutput(Int32With24, -(1 << 23) - 5000, ChannelScale::Bits24, gain, state), -0x6FFFFF);
    }
}

}  // namespace
