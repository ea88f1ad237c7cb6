#include "glisseo/equaliser/BiQuadDouble.h"

#include <cmath>

void CBiQuadDouble::Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth) {
    static_cast<void>(DesignEqSection(section_, kind, gainDb, frequency, sampleRate, bandwidth, 0.02f));
}

inline void CBiQuadDouble::Step(double& sample) {
    // Tails that end in denormal numbers would take a hundred times as long, and nobody hears them.
    constexpr double kSilence = 1e-100;
    const EqSection<double>& s = section_;
    double y = s.b0 * sample + s.b1 * x1_ + s.b2 * x2_ - s.a1 * y1_ - s.a2 * y2_;
    if (std::abs(y) < kSilence) y = 0;
    x2_ = x1_;
    x1_ = sample;
    y2_ = y1_;
    y1_ = y;
    sample = y * outputGain;
}

void CBiQuadDouble::ProcessForward(std::span<double> samples) {
    for (double& sample : samples) Step(sample);
}

void CBiQuadDouble::ProcessBackward(std::span<double> samples) {
    for (auto sample = samples.rbegin(); sample != samples.rend(); ++sample) Step(*sample);
}
