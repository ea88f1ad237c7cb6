#pragma once

#include <string>

// Value curves: how a parameter's value x (raw / scale + offset) reads on the display. Numbers are stored in
// descriptors; one that is not known shows x itself.
namespace NfCurve {
enum : int { None = 0, RatioText = 900001, SamplesAsMs = 900005, MinutesSeconds = 900008 };
}

// decimals above 0 rounds the result to that many.
double ParameterCurveToDisplay(double x, int curve, int decimals = 0);
// The integer whose display value is nearest; the smaller one on a tie.
int ParameterCurveToRaw(double display, int curve, int decimals = 0);
// The text of a curve that shows one ("2.0:1"), empty for all others.
std::string ParameterCurveText(double x, int curve);

double HighPassCodeToHz(int code);
double LowPassCodeToHz(int code);
