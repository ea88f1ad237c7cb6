#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/idle/modules/OutputEmphasis.h"
#include "support/Signals.h"

namespace {

constexpr float kRate = 40960;  // bins of 10 Hz
constexpr int kOrder = 12, kSize = 1 << kOrder;
constexpr double kPi = std::numbers::pi;

double ToDb(double ratio) {
    return 20 * std::log10(ratio);
}

template <class Filter>
void SetGeometry(Filter& filter, float rate = kRate, int order = kOrder) {
    filter.sample_rate = rate;
    filter.set_fft_order(order);
}

// What the filter does to a sine, in dB.
double MeasuredGain(const EmphasisFilter& filter, double hz) {
    std::vector<float> samples(kSize + 2);
    for (int i = 0; i < kSize; ++i) samples[i] = static_cast<float>(1000 * std::sin(2 * kPi * hz / kRate * i));
    filter.filter_channel(samples.data(), samples.data());
    return ToDb(std::abs(signals::Line(std::span(samples).first(kSize), hz, kRate)) / 1000);
}

}  // namespace

TEST(EmphasisFilter, FollowsTheAnalogueNetwork) {
    EmphasisSettings settings;
    EmphasisFilter4k pre(true, settings), de(false, settings);
    SetGeometry(pre);
    SetGeometry(de);
    const auto check = [&](double tau_us) {
        SCOPED_TRACE(tau_us);
        pre.compute_response();
        de.compute_response();
        for (const double hz : {50.0, 1000.0, 5000.0, 10000.0, 15000.0}) {
            const double expected = ToDb(std::abs(std::complex(1.0, 2 * kPi * hz * tau_us * 1e-6)));
            EXPECT_NEAR(MeasuredGain(pre, hz), expected, 0.001) << hz;
            EXPECT_NEAR(MeasuredGain(de, hz), -expected, 0.001) << hz;
        }
    };
    check(50);
    settings.mode = EmphasisSettings::k75us;
    check(75);
    settings.mode = EmphasisSettings::kNone;
    check(0);
    pre.custom_tau = de.custom_tau = true;
    check(25);
    // No time constant is no emphasis, with and without the phase of the network.
    pre.tau_us = de.tau_us = 0;
    check(0);
    pre.iir_wanted = de.iir_wanted = true;
    check(0);

    pre.shelf_75us = true;
    pre.compute_response();
    for (const double hz : {1000.0, 20000.0}) {
        const double rise = std::hypot(1, hz / 2122.07), shelf = std::hypot(1, hz / 8700.3);
        EXPECT_NEAR(MeasuredGain(pre, hz), ToDb(rise / shelf), 0.001);
    }
}

TEST(EmphasisFilter, ComplexResponseHasThePhaseOfTheNetwork) {
    EmphasisSettings settings;
    const auto check = [](EmphasisFilter& filter, bool pre, double design_rate) {
        filter.iir_wanted = true;
        filter.compute_response();
        ASSERT_TRUE(filter.iir_active());
        const double corner = std::tan(kPi * 3183.0989 / design_rate);
        for (const double hz : {100.0, 1000.0, 5000.0, 10000.0, 15000.0}) {
            const int bin = static_cast<int>(std::lround(hz / filter.sample_rate * filter.fft_size));
            const double warped = std::tan(kPi * bin * filter.sample_rate / filter.fft_size / design_rate) / corner;
            const std::complex<double> network = pre ? std::complex(1.0, warped) : 1.0 / std::complex(1.0, warped);
            const std::complex<double> error = std::complex<double>(filter.response()[bin]) / network;
            EXPECT_NEAR(ToDb(std::abs(error)), 0, 0.05) << hz;
            EXPECT_NEAR(std::arg(error) * 180 / kPi, 0, 0.5) << hz;
        }
    };
    for (const bool pre : {true, false}) {
        for (const int order : {10, 12}) {
            SCOPED_TRACE(testing::Message() << (pre ? "pre" : "de") << "-emphasis, order " << order);
            EmphasisFilter4k filter(pre, settings);
            SetGeometry(filter, 38400, order);
            check(filter, pre, 38400);
        }
        for (const int order : {12, 14, 15}) {
            SCOPED_TRACE(testing::Message() << "long " << (pre ? "pre" : "de") << "-emphasis, order " << order);
            EmphasisFilter32k filter(pre, settings);
            SetGeometry(filter, 48000, order);
            check(filter, pre, 8 * 48000);
        }
    }
}

TEST(EmphasisFilter, TakesUpChangesOfTheEqualiser) {
    EmphasisSettings settings;
    settings.mode = EmphasisSettings::kNone;
    settings.equaliser_on = true;
    EmphasisFilter4k filter(true, settings);
    SetGeometry(filter);
    filter.compute_response();
    EXPECT_NEAR(MeasuredGain(filter, 1000), 0, 0.001);
    std::fill_n(settings.curve.grid, settings.curve.grid_length, 6.0f);
    ++settings.curve.grid_version;
    filter.compute_response();
    EXPECT_NEAR(MeasuredGain(filter, 1000), 6, 0.001);
    settings.equaliser_on = false;
    filter.compute_response();
    EXPECT_NEAR(MeasuredGain(filter, 1000), 0, 0.001);
}

TEST(EmphasisFilter, WeightsLoudness) {
    EmphasisSettings settings;
    EmphasisFilter4k filter(false, settings);
    SetGeometry(filter);
    filter.weighting_on = filter.lowcut_on = filter.presence_on = true;
    filter.compute_response();
    for (const auto& [hz, gain] :
         {std::pair{0, 0.02}, {60, 0.724}, {150, 0.9135}, {350, 1.0}, {1500, 1.35}, {9000, 1.57}})
        EXPECT_NEAR(filter.gains()[hz / 10], gain, 1e-4) << hz;
    filter.lowcut_steep = true;
    filter.compute_response();
    EXPECT_NEAR(filter.gains()[6], 2 * 0.724 * 0.724 - 1, 1e-4);
    EXPECT_EQ(filter.gains()[150], 1);
}
