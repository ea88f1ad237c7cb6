#include "newframeworklib/texts/NfValueCurves.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "nfcommonlib/data/numbers/Decibels.h"
#include "platform/text/Format.h"

namespace {

// Adding 0 turns a negative zero into a plain one, which reads better.
double RoundTo(double value, double step) {
    return step > 0 ? std::round(value / step) * step + 0.0 : value;
}

double RoundToDecimals(double value, int decimals) {
    const double factor = std::pow(10.0, std::clamp(decimals, 0, 12));
    return std::round(value * factor) / factor;
}

// display = slope * x + offset, in steps (0: none).
struct LinearCurve {
    int curve;
    double slope, offset, step;
};
constexpr LinearCurve kLinearCurves[] = {
    {1, 0.24, -12, 0.25}, {2, -0.24, 12, 0.25},  {3, 0.12, -6, 0.25},  {5, 0.24, 0, 0.25},   {6, 0.36, 0, 0.5},
    {8, 0.12, 0, 0},      {14, 0.18, -18, 0.25}, {16, -1, 0, 0},       {25, 0.36, -36, 0.5}, {27, 0.24, -24, 0},
    {30, 0.48, -36, 0},   {31, 0.48, 0, 0},      {37, 0.36, -18, 0.5}, {42, 0.1, 0, 0.01},   {50, -0.18, 18, 0.25},
    {52, 0.06, -6, 0.1},  {58, 0.01, 0, 0},      {64, 0.1, 0, 0},      {71, 25, 0, 0},       {94, 0.1, 0, 0},
};

// display = factor * base ^ (x / divisor).
struct PowerCurve {
    int curve;
    double factor, base, divisor;
};
constexpr PowerCurve kPowerCurves[] = {
    {44, 1, 1.0399991273253064, 1},
    {45, 20, 1.0725654076059268, 1},
    {47, 0.05, 200, 255},
    {60, 10, 9600, 5000},
    {65, 5, 100, 100},
    {66, 100, 4, 100},
    {79, 10, 9600, 1000},
    {84, 1, 2, 10},
    {92, 1, 10, 50},
};

constexpr int kMixLevelCurve = 36, kLowPassCurve = 86, kHighPassCurve = 87;

// A gain in dB of a control whose last quarter moves slowly; the small term keeps 0 finite.
double MixLevelDb(double x) {
    const double gain = x / 100 * std::exp2((x - 100) / 20) + 3.1e-5;
    return RoundToDecimals(GainToDb(gain), x > 50 ? 2 : 1);
}

double HighPassHz(double code) {
    return code < 64 ? code : 64 * std::pow(16.0, (code - 64) / 192);
}

double LowPassHz(double code) {
    return code < 192 ? 16 * std::pow(192.0, code / 192) : 3072 * std::pow(4096.0 / 3072.0, (code - 192) / 64);
}

double Ratio(double x) {
    return x == 100 ? 0 : 100 / (100 - x);
}

double Display(double x, int curve) {
    switch (curve) {
        case kMixLevelCurve:
            return MixLevelDb(x);
        case kLowPassCurve:
            return LowPassHz(x);
        case kHighPassCurve:
            return HighPassHz(x);
        case NfCurve::RatioText:
            return Ratio(x);
        default:
            break;
    }
    for (const LinearCurve& c : kLinearCurves) {
        if (c.curve == curve) return RoundTo(c.slope * x + c.offset, c.step);
    }
    for (const PowerCurve& c : kPowerCurves) {
        if (c.curve == curve) return c.factor * std::pow(c.base, x / c.divisor);
    }
    return x;
}

// Where a curve rises or falls all the way.
struct Domain {
    int64_t low = std::numeric_limits<int32_t>::min(), high = std::numeric_limits<int32_t>::max();
};
Domain DomainOf(int curve) {
    if (curve == kMixLevelCurve) return {0, 1000};
    if (curve == NfCurve::RatioText) return {0, 99};
    return {};
}

}  // namespace

double ParameterCurveToDisplay(double x, int curve, int decimals) {
    const double display = Display(x, curve);
    return decimals > 0 ? RoundToDecimals(display, decimals) : display;
}

int ParameterCurveToRaw(double display, int curve, int decimals) {
    if (std::isnan(display)) return 0;
    if (curve == NfCurve::RatioText && display <= 0) return 100;
    const auto [low, high] = DomainOf(curve);
    const auto at = [curve, decimals](int64_t x) {
        return ParameterCurveToDisplay(static_cast<double>(x), curve, decimals);
    };
    const bool falls = at(0) > at(50);
    // The first x from which on the curve has reached the value.
    const auto reach = [&, low = low, high = high](double value) {
        int64_t from = low, to = high;
        while (from < to) {
            const int64_t middle = from + (to - from) / 2;
            if (falls ? at(middle) <= value : at(middle) >= value) {
                to = middle;
            } else {
                from = middle + 1;
            }
        }
        return from;
    };
    const int64_t above = reach(display);
    const bool isReached = falls ? at(above) <= display : at(above) >= display;
    if (above == low || !isReached) return static_cast<int>(above);
    const double below = at(above - 1);
    const bool belowIsNearer = std::abs(display - below) <= std::abs(at(above) - display);
    return static_cast<int>(belowIsNearer ? reach(below) : above);
}

std::string ParameterCurveText(double x, int curve) {
    switch (curve) {
        case NfCurve::RatioText:
            return x == 100 ? "Inf:1" : platform::FormatText("%.1f:1", Ratio(x));
        case NfCurve::SamplesAsMs:
            return x == 0 ? "Off" : platform::FormatText("%.02f ms", x / 48);
        case NfCurve::MinutesSeconds: {
            const auto seconds = static_cast<int>(x);
            return platform::FormatText("%.02i:%.02i", seconds / 60, seconds % 60);
        }
        default:
            return {};
    }
}

double HighPassCodeToHz(int code) {
    return HighPassHz(code);
}
double LowPassCodeToHz(int code) {
    return LowPassHz(code);
}
