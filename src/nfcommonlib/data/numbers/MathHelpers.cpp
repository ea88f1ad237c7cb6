#include "nfcommonlib/data/numbers/MathHelpers.h"

#include <cmath>

double RoundSignificant(double x, int digits) {
    if (x == 0.0 || !std::isfinite(x)) return x;
    const double exponent = digits - std::ceil(std::log10(std::fabs(x)));
    const double scale = exponent == 2.0 ? 100.0 : std::pow(10.0, exponent);
    return std::round(scale * x) / scale;
}
