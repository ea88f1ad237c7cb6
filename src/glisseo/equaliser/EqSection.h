#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "glisseo/equaliser/EqKind.h"

// Coefficients of one second-order section, divided by a0.
template <class Real>
struct EqSection {
    Real b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
};

// What a section holds of the signal.
template <class Real>
struct EqHistory {
    Real x1 = 0, x2 = 0, y1 = 0, y2 = 0;

    // In this order a flat section, whose a and b are equal, returns exactly what it got.
    Real Step(const EqSection<Real>& section, Real x) {
        const Real y = section.b0 * x + (section.b2 * x2 - section.a2 * y2) + (section.b1 * x1 - section.a1 * y1);
        *this = {x, x1, y, y1};
        return y;
    }
};

// A low-pass or high-pass that is flat up to its corner. Two in a row make one of a Linkwitz-Riley pair.
inline EqSection<double> DesignButterworth(EqKind kind, double hz, double sampleRate) {
    const double angle = 2 * std::numbers::pi * hz / sampleRate, cosine = std::cos(angle);
    const double alpha = std::sin(angle) / std::numbers::sqrt2, a0 = 1 + alpha;
    const double sign = kind == kEqHighPass ? -1 : 1, b0 = (1 - sign * cosine) / 2 / a0;
    return {b0, sign * 2 * b0, b0, -2 * cosine / a0, (1 - alpha) / a0};
}

// The Audio EQ Cookbook's filters, with a bandwidth in octaves; shelves always have slope 1. The frequency is kept
// below 0.4 of the sample rate (and above 0, where there is no filter). False for an unknown kind, which leaves the
// section alone.
template <class Real>
[[nodiscard]] bool DesignEqSection(EqSection<Real>& section, int kind, double gainDb, double frequency,
                                   double sampleRate, double bandwidth, double minimumBandwidth) {
    if (kind < 0 || kind >= kEqKindCount) return false;
    const auto A = static_cast<Real>(std::pow(10.0, gainDb * 0.025));
    const auto w0 =
        static_cast<Real>(2 * std::numbers::pi * std::clamp(frequency, 1e-3, 0.4 * sampleRate) / sampleRate);
    const Real s = std::sin(w0), c = std::cos(w0);
    const double argument = std::numbers::ln2 / 2 * std::max(bandwidth, minimumBandwidth) * w0 / s;
    const Real alpha = s * static_cast<Real>(std::sinh(argument));
    const Real root = std::sqrt(2 * A) * s;
    const Real plus = A + 1, minus = A - 1;

    Real b0, b1, b2, a0 = 1 + alpha, a1 = -2 * c, a2 = 1 - alpha;
    switch (kind) {
        case kEqLowPass:
            b0 = b2 = (1 - c) / 2;
            b1 = 1 - c;
            break;
        case kEqHighPass:
            b0 = b2 = (1 + c) / 2;
            b1 = -(1 + c);
            break;
        case kEqBandPass:
            b0 = alpha;
            b1 = 0;
            b2 = -alpha;
            break;
        case kEqNotch:
            b0 = b2 = 1;
            b1 = -2 * c;
            break;
        case kEqPeaking:
            b0 = 1 + alpha * A;
            b1 = -2 * c;
            b2 = 1 - alpha * A;
            a0 = 1 + alpha / A;
            a2 = 1 - alpha / A;
            break;
        case kEqLowShelf:
            b0 = A * (plus - minus * c + root);
            b1 = 2 * A * (minus - plus * c);
            b2 = A * (plus - minus * c - root);
            a0 = plus + minus * c + root;
            a1 = -2 * (minus + plus * c);
            a2 = plus + minus * c - root;
            break;
        default:  // high shelf
            b0 = A * (plus + minus * c + root);
            b1 = -2 * A * (minus + plus * c);
            b2 = A * (plus + minus * c - root);
            a0 = plus - minus * c + root;
            a1 = 2 * (minus - plus * c);
            a2 = plus - minus * c - root;
    }
    section = {b0 / a0, b1 / a0, b2 / a0, a1 / a0, a2 / a0};
    return true;
}
