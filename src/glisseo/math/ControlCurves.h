#pragma once

#include <cmath>

// What the positions of the operator's controls mean, as presets store them.

// Gains and thresholds move by about 0.24 dB a step.
inline double GainSteps(int steps) {
    return std::exp2(steps / 25.0);
}

inline constexpr int kFlatEqLevel = 50;

inline double EqGainDb(int position) {
    return position * 0.24 - 12;
}

// Positions 0 to 100 cover 20 Hz to 22 kHz.
inline double EqFrequencyHz(double position) {
    return std::trunc(20 * std::pow(1.0725654076059268, position));
}

inline double EqOctaves(double position) {
    return position * 0.1;
}
