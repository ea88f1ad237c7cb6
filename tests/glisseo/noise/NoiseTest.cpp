#include <complex>
#include <map>

#include <gtest/gtest.h>

#include "glisseo/noise/NoiseMaker.h"
#include "glisseo/noise/PinkNoiseGenerator.h"
#include "platform/signal/RealFft.h"
#include "support/Signals.h"

TEST(NoiseMaker, AddsTheLowestBitsEvenly) {
    CNoiseMaker noise;
    for (const int bits : {1, 4}) {
        std::map<int32_t, int> counts;
        std::vector<int32_t> samples(100000, 1000);
        noise.AddNoiseInPlace(samples.data(), bits, 100000);
        for (const int32_t sample : samples) ++counts[sample - 1000];
        EXPECT_EQ(counts.size(), size_t{1} << bits);
        for (const auto& [value, count] : counts) {
            EXPECT_TRUE(value >= -(1 << (bits - 1)) && value < 1 << (bits - 1)) << value;
            EXPECT_NEAR(count, 100000 >> bits, 0.1 * (100000 >> bits)) << value;
        }
    }
    std::vector<int32_t> first(100), second(100);
    noise.AddNoiseInPlace(first.data(), 8, 100);
    noise.AddNoiseInPlace(second.data(), 8, 100);
    EXPECT_NE(first, second);
}

TEST(PinkNoiseGenerator, HasTheSamePowerInEveryOctave) {
    constexpr int kLength = 1 << 16;
    PinkNoiseGenerator generator;
    generator.Init(10);
    std::vector<float> noise(kLength);
    for (float& sample : noise) sample = generator.Next();
    EXPECT_LT(*std::max_element(noise.begin(), noise.end()), 1);

    std::vector<std::complex<float>> spectrum(kLength / 2 + 1);
    platform::CRealFft(kLength).Forward(noise.data(), spectrum.data());
    std::vector<double> octavesDb;
    for (size_t begin = 256; begin < kLength / 4; begin *= 2) {
        double power = 0;
        for (size_t i = begin; i < 2 * begin; ++i) power += std::norm(spectrum[i]);
        octavesDb.push_back(signals::Db(std::sqrt(power)));
    }
    const auto [lowest, highest] = std::minmax_element(octavesDb.begin(), octavesDb.end());
    EXPECT_LT(*highest - *lowest, 2.5);
}
