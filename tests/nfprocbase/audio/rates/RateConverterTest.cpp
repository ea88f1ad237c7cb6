#include <cmath>
#include <complex>
#include <numbers>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "nfprocbase/audio/rates/NfPbAudioSRC.h"

namespace {

constexpr double kAmplitude = 8e6;
constexpr int kBlock = 1024;  // samples at the higher rate

// Sends a sine through the converter and looks for another frequency in what comes out.
double LevelDb(int fromFactor, int toFactor, double sentHz, double soughtHz) {
    CNfPbAudioSRC bank;
    bank.Init(96000);
    const CNfPbAudioSRC_Design* const design = bank.GetConverter(fromFactor, toFactor);
    if (!design) return NAN;
    CNfPbAudioASIO_SRC converter(kBlock, *design);

    const int highRate = std::max(design->fromRate, design->toRate);
    const int inputs = kBlock * design->fromRate / highRate, outputs = kBlock * design->toRate / highRate;
    std::vector<int32_t> buffer(kBlock), scratch(kBlock);
    std::complex<double> sum = 0;
    int sent = 0, received = 0, measured = 0;
    double weights = 0;
    constexpr int kBlocks = 200;
    for (int block = 0; block < kBlocks; ++block) {
        for (int i = 0; i < inputs; ++i, ++sent) {
            buffer[i] =
                static_cast<int32_t>(kAmplitude * std::sin(2 * std::numbers::pi * sentHz * sent / design->fromRate));
        }
        converter.Process(buffer.data(), kBlock, scratch.data());
        for (int i = 0; i < outputs; ++i, ++received) {
            if (block < 2) continue;
            const double x = (++measured + 0.5) / (outputs * (kBlocks - 2));
            const double weight =
                0.42 - 0.5 * std::cos(2 * std::numbers::pi * x) + 0.08 * std::cos(4 * std::numbers::pi * x);
            sum += weight * buffer[i] * std::polar(1.0, -2 * std::numbers::pi * soughtHz * received / design->toRate);
            weights += weight;
        }
    }
    return 20 * std::log10(2 * std::abs(sum) / weights / kAmplitude);
}

TEST(RateConverters, KeepTheProgrammeAndNothingBeyond) {
    // Down by four: what lies beyond half the lower rate would come back mirrored.
    EXPECT_NEAR(LevelDb(2, 0, 10000, 10000), 0.0, 0.01);
    EXPECT_NEAR(LevelDb(2, 0, 15000, 15000), -0.07, 0.01);
    EXPECT_NEAR(LevelDb(2, 0, 21224, 21224), -6.0, 0.05);
    EXPECT_LT(LevelDb(2, 0, 33000, 15000), -75);
    // Up by four: the images of the input are gone.
    EXPECT_NEAR(LevelDb(0, 2, 15000, 15000), -0.07, 0.01);
    EXPECT_LT(LevelDb(0, 2, 15000, 33000), -75);
    // By two.
    EXPECT_NEAR(LevelDb(1, 0, 19000, 19000), 0.0, 0.05);
    EXPECT_LT(LevelDb(1, 0, 24010, 23990), -79);
    EXPECT_NEAR(LevelDb(0, 1, 19000, 19000), 0.0, 0.05);
    EXPECT_NEAR(LevelDb(1, 2, 15000, 15000), 0.0, 0.05);
}

TEST(RateConverters, ServeBothFamiliesOfRates) {
    CNfPbAudioSRC bank;
    bank.Init(88200);
    EXPECT_EQ(bank.GetConverter(2, 1)->fromRate, 176400);
    bank.Init(192000);
    EXPECT_EQ(bank.GetConverter(2, 1)->toRate, 96000);
    EXPECT_EQ(bank.GetConverter(1, 1), nullptr);
    EXPECT_EQ(bank.GetConverter(0, 3), nullptr);
}

// The converter rests in silence. A click at the very end of a block must still ring out whole, every time.
TEST(RateConverter, LosesNothingAroundSilence) {
    CNfPbAudioSRC bank;
    bank.Init(48000);
    for (const auto& [from, to] : {std::pair(0, 2), std::pair(2, 0), std::pair(1, 0)}) {
        constexpr int kShortBlock = 32, kClick = 1 << 22;
        CNfPbAudioASIO_SRC converter(kShortBlock, *bank.GetConverter(from, to));
        const int inputs = kShortBlock >> std::max(to - from, 0), outputs = kShortBlock >> std::max(from - to, 0);
        std::vector<int32_t> buffer(kShortBlock), scratch(kShortBlock);
        double area = 0;
        for (int block = 0; block < 150; ++block) {
            std::fill_n(buffer.begin(), inputs, 0);
            if (block % 50 == 0) buffer[inputs - 1] = kClick;
            converter.Process(buffer.data(), kShortBlock, scratch.data());
            for (int i = 0; i < outputs; ++i) area += buffer[i];
            if (block % 50 != 49) continue;
            EXPECT_NEAR(std::exchange(area, 0) / kClick * inputs / outputs, 1, 0.002) << from << " to " << to;
        }
    }
}

}  // namespace
