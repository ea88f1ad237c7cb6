#include "nfguivis/analysers/rta/RtaFilterDesign.h"

#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include "nfcommonlib/data/numbers/Decibels.h"

namespace nfgui {
namespace {

using Complex = std::complex<double>;
using Zeros = std::array<double, 3>;  // the coefficients of a section's numerator

// The analogue frequency that the bilinear transform maps to this one.
double Warp(double frequency) {
    return std::tan(std::numbers::pi * frequency);
}

// Of the Butterworth low-pass with its edge at 1; the first ones lie above the real axis.
Complex PrototypePole(int index, int order) {
    return std::polar(1.0, std::numbers::pi * (0.5 + (index + 0.5) / order));
}

// One section for each pair of analogue poles. Each has unity gain at the warped frequency, so that single precision
// does between them.
CMultiBiquad Transform(const std::vector<Complex>& poles, const Zeros& zeros, double unityAt, double gain) {
    const Complex delay = std::polar(1.0, -2 * std::atan(unityAt));
    std::vector<BiquadRow> denominators, numerators;
    for (const Complex analogue : poles) {
        const Complex pole = (1.0 + analogue) / (1.0 - analogue);
        const double first = -2 * pole.real(), second = std::norm(pole);
        const double scale =
            std::abs((1.0 + (first + second * delay) * delay) / (zeros[0] + (zeros[1] + zeros[2] * delay) * delay));
        denominators.push_back({1, 0, 0, 1, first, second});
        numerators.push_back({1, 0, 0, scale * zeros[0], scale * zeros[1], scale * zeros[2]});
    }
    CMultiBiquad filter;
    filter.Load(denominators.data(), numerators.data(), gain, 2 * static_cast<int>(poles.size()));
    return filter;
}

}  // namespace

CMultiBiquad DesignRtaBandPass(int order, double lowerEdge, double upperEdge) {
    const double width = Warp(upperEdge) - Warp(lowerEdge), centre = std::sqrt(Warp(upperEdge) * Warp(lowerEdge));
    std::vector<Complex> poles;
    for (int i = 0; i < order / 2; ++i) {
        // Each pole of the prototype gives one above the real axis and one below; the latter is another's mirror image.
        const Complex shifted = PrototypePole(i, order / 2) * width / 2.0;
        poles.push_back(shifted + Complex(0, 1) * std::sqrt(centre * centre - shifted * shifted));
    }
    return Transform(poles, {1, 0, -1}, centre, 1);
}

CMultiBiquad DesignRtaLowPass(int order, double edge) {
    constexpr double kRippleDb = 0.1;
    const double spread = std::asinh(1 / std::sqrt(DbToPower(kRippleDb) - 1)) / order;
    std::vector<Complex> poles;
    for (int i = 0; i < order / 2; ++i) {
        const Complex onCircle = PrototypePole(i, order);
        poles.push_back(Warp(edge) * Complex(onCircle.real() * std::sinh(spread), onCircle.imag() * std::cosh(spread)));
    }
    return Transform(poles, {1, 2, 1}, 0, DbToGain(-kRippleDb / 2));
}

}  // namespace nfgui
