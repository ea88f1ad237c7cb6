#include "glisseo/fft/FirDesign.h"

#include <algorithm>

namespace {

using Taps = std::vector<double>;
using std::numbers::pi;

// Windowed sinc; frequencies are relative to the sample rate. Edges at the very ends of the range stand for "all" and
// "nothing", which a normalised filter can only come close to.
Taps LowPassTaps(int count, double frequency) {
    const double edge = std::clamp(frequency, 1e-6, 0.5 - 1e-6);
    const int middle = count / 2;
    Taps taps(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        const int k = i - middle;
        const double sinc = k == 0 ? 2 * edge : std::sin(2 * pi * edge * k) / (pi * k);
        taps[static_cast<size_t>(i)] = sinc * BlackmanWindow(i, count - 1);
    }
    return taps;
}

// Gain of symmetric taps at a frequency.
double GainAt(const Taps& taps, double frequency) {
    const auto middle = static_cast<double>(taps.size() / 2);
    double sum = 0;
    for (size_t i = 0; i < taps.size(); ++i)
        sum += taps[i] * std::cos(2 * pi * frequency * (static_cast<double>(i) - middle));
    return sum;
}

Taps Scaled(Taps taps, double factor) {
    for (double& tap : taps) tap *= factor;
    return taps;
}

// Gain 1 in the middle of the pass band.
Taps Normalised(Taps taps, double frequency) {
    const double gain = GainAt(taps, frequency);
    return Scaled(std::move(taps), std::abs(gain) > 1e-12 ? 1 / gain : 0);
}

Taps BandPassTaps(int count, double from, double to) {
    Taps taps = LowPassTaps(count, to);
    const Taps below = LowPassTaps(count, from);
    for (size_t i = 0; i < taps.size(); ++i) taps[i] -= below[i];
    return Normalised(std::move(taps), (from + to) / 2);
}

// What a filter with these taps leaves out.
Taps Complement(Taps taps) {
    for (double& tap : taps) tap = -tap;
    taps[taps.size() / 2] += 1;
    return taps;
}

}  // namespace

std::vector<double> DesignFir(FirKind kind, int count, double from, double to) {
    switch (kind) {
        case FirKind::LowPass:
            return Normalised(LowPassTaps(count, from), 0);
        case FirKind::HighPass:
            return Normalised(Complement(LowPassTaps(count, to)), 0.5);
        case FirKind::BandPass:
            return BandPassTaps(count, from, to);
        default:
            return Normalised(Complement(BandPassTaps(count, from, to)), 0);
    }
}
