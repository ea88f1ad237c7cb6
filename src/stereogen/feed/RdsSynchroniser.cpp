#include "stereogen/feed/RdsSynchroniser.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <utility>

#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

namespace {

constexpr float kTwoPi = 2 * std::numbers::pi_v<float>;
constexpr double kClockHz = 2375;
constexpr int kPilotHarmonic = 8, kCarrierHarmonic = 24;
constexpr float kHighestCompositeRate = 1e6F;
constexpr double kMostPilotDriftHz = 2;  // what receivers can rely on, also while the clock loop seeks its phase
constexpr size_t kChunkSamples = 256;    // the state is told after each

constexpr double kClockLoopGain = 2.1e-5;  // cycles a sample
constexpr double kCarrierStep = 1.0 / 240000;
constexpr float kProbeCycles = 0.001F;  // the carrier is also tried this much early and late

// Weights of the newest sample in running means.
constexpr float kProbeWeight = 1e-3F, kLevelWeight = 1e-4F;
constexpr double kCorrectionWeight = 1e-4, kRatioWeight = 1e-5;

constexpr float kNoLevel = 1e-5F, kSignalLevel = 1, kGoodLevel = 64;
constexpr float kMeanToPeak = 0.6451613F;  // of the baseband, which is nearly a sine
constexpr float kLocked = 0.999F;

template <class T>
void follow(T& mean, T value, T weight) {
    mean += weight * (value - mean);
}

double fraction(double cycles) {
    return cycles - std::floor(cycles);
}

// Cosine and sine.
std::complex<float> phasor(double cycles) {
    const float angle = kTwoPi * static_cast<float>(fraction(cycles));
    return {std::cos(angle), std::sin(angle)};
}

void set_band(StreamFftFilter& filter, float from_hz, float to_hz) {
    filter.lower_edge_hz = from_hz;
    filter.upper_edge_hz = to_hz;
}

}  // namespace

RdsSynchroniser::RdsSynchroniser(RdsGenerator& rds)
    : rds_(rds), delay_(static_cast<size_t>(clock_band_.fft_size + limited_clock_band_.fft_size)) {
    set_band(rds_band_, 54500, 59500);
    for (StreamFftFilter* filter : {&clock_band_, &limited_clock_band_}) set_band(*filter, 2175, 2575);
    for (StreamFftFilter* filter : {&in_phase_low_pass_, &quadrature_low_pass_}) set_band(*filter, 0, 4750);
    window_.reserve(static_cast<size_t>(kHighestCompositeRate / kClockHz) + 1);
}

void RdsSynchroniser::set_rate(float rate) {
    if (rate == rds_band_.sample_rate) return;
    for (StreamFftFilter* filter :
         {&rds_band_, &clock_band_, &limited_clock_band_, &in_phase_low_pass_, &quadrature_low_pass_}) {
        filter->sample_rate = rate;
    }
    nominal_step_ = kClockHz / rate;
    window_.assign(std::clamp<size_t>(std::lround(rate / kClockHz), 1, window_.capacity()), {});
    window_position_ = 0;
    sums_ = {};
}

void RdsSynchroniser::Process(std::span<const float> composite, float rate, float modulator_rate) {
    set_rate(rate);
    const double inputs_per_output = double{rate} / modulator_rate;
    const double most_correction = kMostPilotDriftHz / kPilotHarmonic / rate;
    for (size_t done = 0; done < composite.size(); done += kChunkSamples) {
        float least_weight = 1;
        for (const float sample : composite.subspan(done, std::min(kChunkSamples, composite.size() - done))) {
            const float baseband = take_sample(sample), weight = lock_weight();
            least_weight = std::min(least_weight, weight);
            const double correction = weight * std::clamp(mean_correction_, -most_correction, most_correction);
            for (; output_position_ < 1; output_position_ += inputs_per_output) {
                push(weight * std::lerp(last_baseband_, baseband, static_cast<float>(output_position_)),
                     (nominal_step_ + correction) * inputs_per_output);
            }
            output_position_ -= 1;
            last_baseband_ = baseband;
        }
        StGen_SetExtRdsState(rds_, in_phase_level_ > kSignalLevel, in_phase_level_ > kGoodLevel, least_weight < kLocked,
                             static_cast<float>(error_ratio_));
    }
}

void RdsSynchroniser::PushWithoutData(int count, float modulator_rate) {
    for (int i = 0; i < count; ++i) push(0, kClockHz / modulator_rate);
}

float RdsSynchroniser::take_sample(float sample) {
    const float signal = rds_band_.Process(sample);
    const float delayed = std::exchange(delay_[delay_position_], signal);
    if (++delay_position_ == delay_.size()) delay_position_ = 0;

    const float clock = clock_band_.Process(signal * signal);
    follow_clock(limited_clock_band_.Process(clock >= 0 ? 1.0F : -1.0F));
    return demodulate(delayed);
}

// Settles where the tone is in phase with the sine of the clock.
void RdsSynchroniser::follow_clock(float tone) {
    clock_phase_ = fraction(clock_phase_ + nominal_step_);
    const std::complex<float> clock = phasor(clock_phase_);
    const Products newest{clock.imag() * tone, clock.real() * tone};
    const Products oldest = std::exchange(window_[window_position_], newest);
    sums_.sine += newest.sine - oldest.sine;
    sums_.cosine += newest.cosine - oldest.cosine;
    if (++window_position_ == window_.size()) window_position_ = 0;

    const double correction =
        kClockLoopGain * sums_.cosine / std::sqrt(sums_.sine * sums_.sine + sums_.cosine * sums_.cosine + 1);
    clock_phase_ += correction;
    follow(mean_correction_, correction, kCorrectionWeight);
}

float RdsSynchroniser::demodulate(float signal) {
    const std::complex<float> carrier = phasor(kCarrierHarmonic * clock_phase_ + carrier_offset_);
    const float in_phase = carrier.imag() * signal, quadrature = carrier.real() * signal;

    constexpr float kProbeSine = kTwoPi * kProbeCycles, kProbeCosine = 1 - kProbeSine * kProbeSine / 2;
    follow(early_, std::abs(kProbeCosine * in_phase - kProbeSine * quadrature), kProbeWeight);
    follow(on_time_, std::abs(in_phase), kProbeWeight);
    follow(late_, std::abs(kProbeCosine * in_phase + kProbeSine * quadrature), kProbeWeight);
    if (early_ > on_time_ && on_time_ > late_) carrier_offset_ -= kCarrierStep;
    if (early_ < on_time_ && on_time_ < late_) carrier_offset_ += kCarrierStep;

    const float baseband = in_phase_low_pass_.Process(in_phase), size = std::abs(baseband);
    follow(in_phase_level_, size, kLevelWeight);
    follow(quadrature_level_, std::abs(quadrature_low_pass_.Process(quadrature)), kLevelWeight);
    follow<double>(error_ratio_, std::max(quadrature_level_, kNoLevel) / std::max(in_phase_level_, kNoLevel),
                   kRatioWeight);
    follow(peak_level_, size, kLevelWeight);
    peak_level_ = std::max(peak_level_, 0.6F * size);
    return kMeanToPeak * baseband / std::max(1.0F, peak_level_);
}

// 1 up to an error ratio of 0.5, 0 from 0.6 on.
float RdsSynchroniser::lock_weight() const {
    return std::clamp(static_cast<float>(6 - 10 * error_ratio_), 0.0F, 1.0F);
}

void RdsSynchroniser::push(float baseband, double clock_step) {
    output_phase_ = fraction(output_phase_ + clock_step);
    const double pilot_phase = fraction(kPilotHarmonic * output_phase_);
    const std::complex<float> pilot = phasor(pilot_phase);
    const float sine = pilot.imag(), cosine = pilot.real();
    StGen_PushExternalSample(rds_,
                             {.pilot = sine,
                              .subcarrierSine = 2 * sine * cosine,
                              .carrier = phasor(3 * pilot_phase + StGen_GetRdsCarrierPhaseOffset(rds_) / kTwoPi).imag(),
                              .baseband = baseband,
                              .subcarrierCosine = cosine * cosine - sine * sine,
                              .phase = static_cast<float>(pilot_phase)});
}
