#include <cmath>
#include <complex>
#include <numbers>
#include <random>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/modules/base/StGenModule.h"

namespace {

std::vector<std::complex<float>> Noise(int count) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> level(-1, 1);
    std::vector<std::complex<float>> samples(count);
    for (auto& sample : samples) sample = {level(random), level(random)};
    return samples;
}

}  // namespace

TEST(StGenModule, StereoSpectrumHoldsBothChannels) {
    constexpr int kOrder = 9, kSize = 1 << kOrder;
    ScratchSet scratch;
    StGenModule module;
    module.BindScratch(scratch);
    std::vector<std::complex<float>> samples(kSize);
    for (int i = 0; i < kSize; ++i) {
        const double turn = 2 * std::numbers::pi * i / kSize;
        samples[i] = {static_cast<float>(std::cos(5 * turn)), static_cast<float>(std::sin(9 * turn))};
    }
    std::vector<float> spectrum(2 * kSize + 16);
    module.ForwardFftStereo(spectrum.data(), kOrder, samples.data());
    EXPECT_NEAR(spectrum[4 * 5], kSize / 2, 1e-3);       // left, real
    EXPECT_NEAR(spectrum[4 * 9 + 3], -kSize / 2, 1e-3);  // right, imaginary
    EXPECT_NEAR(spectrum[4 * 5 + 2], 0, 1e-3);

    const auto noise = Noise(kSize);
    std::vector<std::complex<float>> back(kSize);
    module.ForwardFftStereo(spectrum.data(), kOrder, noise.data());
    module.InverseFftStereo(spectrum.data(), kOrder, back.data());
    for (int i = 0; i < kSize; ++i) ASSERT_LT(std::abs(back[i] - noise[i]), 1e-5f) << i;
}

TEST(StGenModule, ResamplesThroughTheSpectrum) {
    StGenModule module;
    module.set_fft_order(10);
    for (const int factor : {2, 4}) {
        const int size = module.fft_size, long_size = size * factor;
        const auto tone = [&](int i, int length) {
            return static_cast<float>(std::cos(2 * std::numbers::pi * 37 * i / length));
        };
        std::vector<float> buffer(long_size + 2, 99.0f);
        for (int i = 0; i < size; ++i) buffer[i] = tone(i, size);
        module.FftUpsample(buffer.data(), factor);
        for (int i = 0; i < long_size; ++i) ASSERT_NEAR(buffer[i] * factor, tone(i, long_size), 1e-5) << i;

        // What lies above the new upper limit goes, the rest comes back at full amplitude.
        for (int i = 0; i < long_size; ++i) buffer[i] += static_cast<float>(std::cos(2 * std::numbers::pi * 3 / 8 * i));
        module.FftDownsample(buffer.data(), factor, false);
        double worst = 0;
        for (int i = 0; i < size; ++i) worst = std::max<double>(worst, std::abs(buffer[i] - tone(i, size)));
        EXPECT_LT(worst, 1e-5);
    }
}
