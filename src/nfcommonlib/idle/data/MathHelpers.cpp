#include "nfcommonlib/idle/data/MathHelpers.h"

#include <cmath>

namespace {

// The square is exact to the last bit on every machine, which pow does not promise.
double Power(double x, double exponent) {
    return exponent == 2.0 ? x * x : std::pow(x, exponent);
}

}  // namespace

double EvaluatePolynomial(const double* coefficients, int n, double x) {
    double sum = 0.0;
    for (int i = 0; i < n; ++i) sum += coefficients[i] * Power(x, n - i);
    return sum + coefficients[n];
}

double NthRoot(double n, double x) {
    return std::pow(x, 1.0 / n);
}

double SolvePowerEquation(double a, double b, double c) {
    constexpr int kMaxSteps = 400;
    constexpr double kTolerance = 1e-9;
    double x = 1.0;
    double step = 0.1;
    bool isUp = true;
    for (int i = 0; i < kMaxSteps; ++i) {
        const double difference = Power(x, c) * a - b;
        if (std::fabs(difference) < kTolerance) return x;
        const bool goesUp = difference < 0;
        if (goesUp != isUp) step *= std::fabs(difference) > 1.0 ? 0.5 : 0.6;
        isUp = goesUp;
        x += isUp ? step : -step;
    }
    return x;
}

int PositiveModulo(int a, int b) {
    if (b <= 0) return 0;
    const int rest = a % b;
    return rest < 0 ? rest + b : rest;
}

uint64_t ShiftSigned(uint64_t value, int shift) {
    return shift >= 0 ? value << (shift & 63) : value >> (-static_cast<int64_t>(shift) & 63);
}
