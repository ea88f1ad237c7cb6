#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/idle/modules/stereo/StereoBandFilter.h"
#include "stereogen/idle/modules/stereo/StereoEmphasisFilter.h"
#include "support/Signals.h"

namespace {

constexpr double kTwoPi = 2 * std::numbers::pi;

std::vector<std::complex<float>> StereoTones(int size, int left_bin, int right_bin) {
    std::vector<std::complex<float>> samples(size);
    for (int i = 0; i < size; ++i) {
        samples[i] = {static_cast<float>(1000 * std::sin(kTwoPi * left_bin * i / size)),
                      static_cast<float>(500 * std::cos(kTwoPi * right_bin * i / size))};
    }
    return samples;
}

double WorstDifference(const std::vector<std::complex<float>>& a, const std::vector<std::complex<float>>& b) {
    double worst = 0;
    for (size_t i = 0; i < a.size(); ++i) worst = std::max<double>(worst, std::abs(a[i] - b[i]));
    return worst;
}

}  // namespace

TEST(StereoBandFilter, SplitsStereo) {
    constexpr int kOrder = 10, kSize = 1 << kOrder;
    StereoBandFilter filter;
    filter.set_fft_order(kOrder);
    filter.sample_rate = 48000;
    filter.own_settings.cut_off_hz = 5000;
    ScratchSet scratch;
    // Low tone on the left, high tone on the right: the band is the left channel alone.
    const auto input = StereoTones(kSize, 10, 300);
    std::vector<std::complex<float>> left = input, right = input;
    for (int i = 0; i < kSize; ++i) {
        left[i].imag(0);
        right[i].real(0);
    }
    std::vector<float> spectrum(2 * kSize + 4), unfiltered(2 * kSize + 4);
    filter.BindScratch(scratch);
    filter.ForwardFftStereo(unfiltered.data(), kOrder, input.data());
    std::vector<std::complex<float>> input_spectrum(kSize);
    for (int i = 0; i < kSize; ++i) input_spectrum[i] = {unfiltered[2 * i], unfiltered[2 * i + 1]};

    struct Case {
        StereoInput kind;
        const std::vector<std::complex<float>>&given, &left_there;
    };
    for (const Case& c : {Case{kInputSamples, input, input}, Case{kInputSamplesToBand, input, left},
                          Case{kInputSamplesToRest, input, right}, Case{kInputSpectrumToSamples, input_spectrum, input},
                          Case{kInputSamplesToSpectrum, input, input_spectrum}}) {
        SCOPED_TRACE(c.kind);
        std::vector<std::complex<float>> samples = c.given, band(kSize), rest(kSize);
        filter.ShapeStereo(scratch, spectrum.data(),
                           {samples.data(), band.data(), rest.data(), kSize, c.kind, kOutputBand, kOutputRest});
        EXPECT_LT(WorstDifference(band, left), 0.01);
        EXPECT_LT(WorstDifference(rest, right), 0.01);
        EXPECT_LT(WorstDifference(samples, c.left_there), 0.1);
    }
}

TEST(StereoBandFilter, FiltersAStreamHopByHop) {
    constexpr int kOrder = 11, kHalf = 1024, kLength = 8 * kHalf;
    const std::vector<float> kept = signals::Sine(kLength, 1234.5, 48000), cut = signals::Sine(kLength, 9876.5, 48000);
    ScratchSet scratch;
    for (const int divisor : {0, 4}) {
        StereoBandFilter filter;
        filter.own_settings.cut_off_hz = 5000;
        filter.sample_rate = 48000;
        filter.SetFftOrder(kOrder, divisor);
        ASSERT_EQ(filter.hop(), divisor ? kHalf / divisor : kHalf);
        std::vector<std::complex<float>> stream;
        for (int i = 0; i < kLength; ++i) stream.emplace_back(kept[i] + cut[i], cut[i]);
        for (int i = 0; i < kLength; i += filter.hop()) filter.Process(scratch, &stream[i]);
        for (int i = 3 * kHalf; i < kLength; ++i) ASSERT_LT(std::abs(stream[i] - kept[i - kHalf]), 0.001) << i;
    }
}

TEST(StereoEmphasisFilter, PeakControlLowersATonalChannel) {
    EmphasisSettings settings;
    settings.mode = EmphasisSettings::kNone;
    StereoEmphasisFilter filter(true, settings);
    filter.sample_rate = 40960;  // bins of 10 Hz
    filter.set_fft_order(12);
    // Left has one line among equal ones, right none.
    constexpr int kSize = 4096;
    std::vector<float> spectrum(2 * kSize + 4);
    for (int k = 0; k < kSize / 2; ++k) spectrum[4 * k] = spectrum[4 * k + 2] = 10;
    spectrum[4 * 100] = 40000;
    filter.peak_control = 1;
    filter.apply_response(spectrum.data());
    // 1 + 2047 * 10 + 40000 in all; the line is cut to a quarter of itself.
    const double kept = (60471.0 - 30000) / 60471;
    EXPECT_NEAR(spectrum[4 * 500], 10 * kept * kept, 1e-3);
    EXPECT_FLOAT_EQ(spectrum[4 * 500 + 2], 10);
    // The depth limits it.
    filter.peak_control = 0.1f;
    const float before = spectrum[4 * 500];
    filter.apply_response(spectrum.data());
    EXPECT_NEAR(spectrum[4 * 500], 0.9 * before, 1e-3);
}
