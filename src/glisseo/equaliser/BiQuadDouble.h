#pragma once

#include <span>

#include "glisseo/equaliser/EqSection.h"

// An equaliser section in double precision that runs over a stored signal, forward or backward. Run both ways it has
// twice the gain in dB and no phase.
class CBiQuadDouble {
public:
    // Bandwidths are octaves, at least 0.02.
    void Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth);
    void Reset() { history_ = {}; }
    void ProcessForward(std::span<double> samples);
    void ProcessBackward(std::span<double> samples);

    double outputGain = 1;

private:
    void Step(double& sample);

    EqSection<double> section_;
    EqHistory<double> history_;
};
