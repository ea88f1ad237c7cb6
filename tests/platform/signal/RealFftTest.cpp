#include <cmath>
#include <cstdio>
#include <numbers>
#include <random>
#include <stdexcept>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "platform/signal/RealFft.h"
#include "support/Signals.h"

namespace {

using platform::CRealFft;

std::vector<float> Noise(int length) {
    std::minstd_rand random(static_cast<unsigned>(length));
    std::uniform_real_distribution<float> distribution(-1, 1);
    std::vector<float> signal(static_cast<size_t>(length));
    for (float& sample : signal) sample = distribution(random);
    return signal;
}

// One bin by direct summation in double precision.
std::complex<double> DirectBin(const std::vector<float>& signal, int bin) {
    return signals::ResponseAt<float>(signal, bin, static_cast<double>(signal.size()));
}

class RealFftTest : public testing::TestWithParam<int> {};

// Every way to call a transform gives the right spectrum, the signal back, and leaves separate inputs alone.
TEST_P(RealFftTest, TransformsInEveryMemoryArrangement) {
    const int length = GetParam();
    const CRealFft fft(length);
    const int bins = fft.GetBinCount();
    const std::vector<float> signal = Noise(length);
    // Noise of this amplitude has bins of about sqrt(length / 3).
    const double tolerance = 1e-6 * std::sqrt(length);

    for (const int offset : {0, 1, 2}) {
        SCOPED_TRACE("offset " + std::to_string(offset));
        std::vector<float> first(static_cast<size_t>(length) + 8), second(first), third(first);
        float* separateSignal = first.data() + offset;
        auto* separateSpectrum = reinterpret_cast<std::complex<float>*>(second.data() + offset);
        float* both = third.data() + offset;
        auto* bothSpectrum = reinterpret_cast<std::complex<float>*>(both);
        std::copy(signal.begin(), signal.end(), separateSignal);
        std::copy(signal.begin(), signal.end(), both);

        fft.Forward(separateSignal, separateSpectrum);
        fft.Forward(both, bothSpectrum);
        EXPECT_TRUE(std::equal(signal.begin(), signal.end(), separateSignal));
        const int step = std::max(1, length / 64);
        for (int bin = 0; bin < bins; bin += step) {
            const std::complex<double> expected = DirectBin(signal, bin);
            ASSERT_LT(std::abs(expected - std::complex<double>(separateSpectrum[bin])), tolerance) << bin;
            ASSERT_LT(std::abs(expected - std::complex<double>(bothSpectrum[bin])), tolerance) << bin;
        }

        const std::vector<std::complex<float>> spectrum(separateSpectrum, separateSpectrum + bins);
        std::fill_n(separateSignal, length, 0.0f);
        fft.Inverse(separateSpectrum, separateSignal);
        fft.Inverse(bothSpectrum, both);
        EXPECT_TRUE(std::equal(spectrum.begin(), spectrum.end(), separateSpectrum));
        for (int i = 0; i < length; ++i) {
            ASSERT_NEAR(separateSignal[i], signal[static_cast<size_t>(i)], 1e-6) << i;
            ASSERT_NEAR(both[i], signal[static_cast<size_t>(i)], 1e-6) << i;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Lengths, RealFftTest, testing::Values(2, 4, 256, 4096, 4704, 5120, 65536));

TEST(RealFft, LowBinsAreThoseOfAWholeSpectrum) {
    for (const int length : {4, 16, 1024, 4704, 65536}) {
        for (const int bins : {length / 8 + 1, length / 4 + 1}) {
            SCOPED_TRACE(std::to_string(bins) + " of " + std::to_string(length));
            const CRealFft fft(length);
            const std::vector<float> signal = Noise(length);
            std::vector<float> whole(static_cast<size_t>(length) + 2), low(2 * static_cast<size_t>(bins));
            fft.Forward(signal.data(), whole.data());
            fft.ForwardLow(signal.data(), low.data(), bins);
            EXPECT_TRUE(std::equal(low.begin(), low.end(), whole.begin()));

            std::vector<float> expected(signal), found(signal);
            std::fill(whole.begin() + 2 * bins, whole.end(), 0.0F);
            fft.Inverse(whole.data(), expected.data());
            fft.InverseLow(low.data(), found.data(), bins);
            EXPECT_EQ(found, expected);
        }
    }
}

TEST(RealFft, RejectsLengthsWithoutAPlan) {
    EXPECT_THROW(CRealFft(0), std::invalid_argument);
    EXPECT_THROW(CRealFft(255), std::invalid_argument);
}

TEST(RealFft, MeasuredPlansAreKeptInAFile) {
    const std::string path = testing::TempDir() + "fft-plans";
    EXPECT_FALSE(CRealFft::LoadMeasuredPlans((path + "-missing").c_str()));
    const int lengths[] = {48};
    ASSERT_TRUE(CRealFft::MeasureAndSavePlans(path.c_str(), lengths));
    EXPECT_TRUE(CRealFft::LoadMeasuredPlans(path.c_str()));
    std::remove(path.c_str());
}

}  // namespace
