#pragma once

#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

// Measures known tones in a signal. Full scale is the amplitude that counts as 0 dB.
inline double ToDb(double ratio) {
    return 20.0 * std::log10(std::max(ratio, 1e-30));
}

// Fits a tone of this frequency (cycles per sample), takes it out of the signal and returns its amplitude.
inline double TakeOutTone(std::vector<double>& signal, double frequency) {
    const size_t count = signal.size();
    double cc = 0, ss = 0, cs = 0, cx = 0, sx = 0;
    for (size_t i = 0; i < count; ++i) {
        const double angle = 2.0 * std::numbers::pi * std::fmod(frequency * i, 1.0);
        const double c = std::cos(angle), s = std::sin(angle);
        cc += c * c, ss += s * s, cs += c * s, cx += c * signal[i], sx += s * signal[i];
    }
    const double determinant = cc * ss - cs * cs;
    const double a = (cx * ss - sx * cs) / determinant, b = (sx * cc - cx * cs) / determinant;
    for (size_t i = 0; i < count; ++i) {
        const double angle = 2.0 * std::numbers::pi * std::fmod(frequency * i, 1.0);
        signal[i] -= a * std::cos(angle) + b * std::sin(angle);
    }
    return std::hypot(a, b);
}

inline double Rms(const std::vector<double>& signal) {
    double sum = 0;
    for (double value : signal) sum += value * value;
    return std::sqrt(sum / signal.size());
}
