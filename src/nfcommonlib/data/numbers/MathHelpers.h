#pragma once

// To this many significant decimal digits, halves away from zero.
double RoundSignificant(double x, int digits);
