#pragma once

#include <cmath>
#include <numbers>

// Something like music with peaks near 1: partials from 200 Hz to 15 kHz that swell, fade and wobble, and bass bursts
// of changing strength. The right channel lags by a delay that drifts.
inline double DenseProgramme(double seconds, int channel) {
    constexpr double kTwoPi = 2 * std::numbers::pi;
    const double t = seconds - channel * (60e-6 + 50e-6 * std::sin(kTwoPi * 0.4 * seconds));
    const double beat = std::floor(seconds / 0.31), since_beat = seconds - 0.31 * beat;
    double sum = (0.45 + 0.2 * std::sin(2 * beat)) * std::exp(-9 * since_beat) * std::sin(kTwoPi * 57 * since_beat);
    double hz = 203, level = 0.09;
    for (int partial = 0; partial < 23; ++partial, hz *= 1.2053, level *= 0.93) {
        const double wobble = hz / 300 * std::sin(kTwoPi * (29 + partial) * t + partial * partial);
        sum += level * (1 + 0.5 * std::sin(1.7 * partial * t)) * std::sin(kTwoPi * hz * t + wobble);
    }
    return sum;
}
