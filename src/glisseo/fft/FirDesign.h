#pragma once

#include <cmath>
#include <numbers>
#include <vector>

enum class FirKind { LowPass, HighPass, BandPass, BandStop };

// Linear-phase FIR taps: windowed sinc, Blackman window, gain 1 in the pass band. The count is odd; frequencies are
// relative to the sample rate. A low-pass uses the first frequency, a high-pass the second.
std::vector<double> DesignFir(FirKind kind, int count, double from, double to);

// 0.42, 0.5 and 0.08: the standard Blackman window, with its middle at half the span.
inline double BlackmanWindow(double position, double span) {
    const double angle = 2 * std::numbers::pi * position / span;
    return 0.42 - 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
}
