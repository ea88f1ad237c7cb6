#pragma once

#include <cmath>
#include <concepts>

// Decibels and the factors that they stand for, in the precision of the argument. A gain is a ratio of amplitudes, a
// power one of their squares. Zero gives minus infinity: callers that may meet it choose a floor of their own.

template <std::floating_point Real>
Real DbToGain(Real db) {
    return std::pow(Real{10}, db / 20);
}

template <std::floating_point Real>
Real GainToDb(Real gain) {
    return 20 * std::log10(gain);
}

template <std::floating_point Real>
Real DbToPower(Real db) {
    return std::pow(Real{10}, db / 10);
}

template <std::floating_point Real>
Real PowerToDb(Real power) {
    return 10 * std::log10(power);
}
