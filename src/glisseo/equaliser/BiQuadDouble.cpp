#include "glisseo/equaliser/BiQuadDouble.h"

#include <cmath>

void CBiQuadDouble::Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth) {
    static_cast<void>(DesignEqSection(section_, kind, gainDb, frequency, sampleRate, bandwidth, 0.02f));
}

inline void CBiQuadDouble::Step(double& sample) {
    // Tails that end in denormal numbers would take a hundred times as long, and nobody hears them.
    constexpr double kSilence = 1e-100;
    history_.Step(section_, sample);
    if (std::abs(history_.y1) < kSilence) history_.y1 = 0;
    sample = history_.y1 * outputGain;
}

void CBiQuadDouble::ProcessForward(std::span<double> samples) {
    for (double& sample : samples) Step(sample);
}

void CBiQuadDouble::ProcessBackward(std::span<double> samples) {
    for (auto sample = samples.rbegin(); sample != samples.rend(); ++sample) Step(*sample);
}
