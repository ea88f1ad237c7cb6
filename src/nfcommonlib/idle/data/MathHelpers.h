#pragma once

#include <cstdint>

// Idle. Small functions under the value curves of parameters.

// n + 1 coefficients, that of the highest power first.
double EvaluatePolynomial(const double* coefficients, int n, double x);

double NthRoot(double n, double x);

// An x with a * x^c = b, searched from 1 upwards or downwards in at most 400 steps. Stored curves depend on the search
// itself, so it must not be replaced by a closed form.
double SolvePowerEquation(double a, double b, double c);

// a modulo b in 0 to b - 1, also for negative a.
int PositiveModulo(int a, int b);

// To the left for positive shifts, else to the right; the count is taken modulo 64.
uint64_t ShiftSigned(uint64_t value, int shift);

// a times a gain in 8.24 fixed point, where 0x1000000 is unity.
constexpr int32_t MulQ24(int32_t a, int32_t b) {
    return static_cast<int32_t>(int64_t{a} * b >> 24);
}
