#pragma once

#include <cmath>
#include <complex>
#include <cstdint>
#include <numbers>
#include <random>
#include <span>
#include <vector>

// Test signals and measurements for blocks of audio.
namespace signals {

inline std::vector<float> Noise(int length, float amplitude = 1, unsigned seed = 1) {
    std::minstd_rand random(seed);
    std::uniform_real_distribution<float> distribution(-amplitude, amplitude);
    std::vector<float> signal(static_cast<size_t>(length));
    for (float& sample : signal) sample = distribution(random);
    return signal;
}

inline std::vector<float> Sine(int length, double frequency, double sampleRate, double amplitude = 1) {
    std::vector<float> signal(static_cast<size_t>(length));
    for (size_t i = 0; i < signal.size(); ++i)
        signal[i] = static_cast<float>(
            amplitude * std::sin(2 * std::numbers::pi * frequency * static_cast<double>(i) / sampleRate));
    return signal;
}

inline std::vector<int32_t> ToInt(const std::vector<float>& signal) {
    return {signal.begin(), signal.end()};
}

// Response of taps or of an impulse response at one frequency.
template <class Sample>
std::complex<double> ResponseAt(std::span<const Sample> impulseResponse, double frequency, double sampleRate) {
    std::complex<double> sum;
    for (size_t i = 0; i < impulseResponse.size(); ++i)
        sum += static_cast<double>(impulseResponse[i]) *
               std::polar(1.0, -2 * std::numbers::pi * frequency * static_cast<double>(i) / sampleRate);
    return sum;
}

// Amplitude and phase of the spectral line at one frequency, as of a cosine that peaks at the first sample. Exact when
// the samples hold whole periods of all their tones.
template <class Samples>
std::complex<double> Line(const Samples& samples, double frequency, double sampleRate) {
    const std::span<const typename Samples::value_type> all(samples);
    return ResponseAt(all, frequency, sampleRate) * (2.0 / static_cast<double>(all.size()));
}

inline double Db(double factor) {
    return 20 * std::log10(std::max(factor, 1e-15));
}

template <class Sample>
double Rms(std::span<const Sample> signal) {
    double sum = 0;
    for (const Sample sample : signal) sum += static_cast<double>(sample) * static_cast<double>(sample);
    return std::sqrt(sum / static_cast<double>(signal.size()));
}

}  // namespace signals
