#pragma once

#include <cmath>
#include <numbers>

// 0.42, 0.5 and 0.08: the standard Blackman window, with its middle at half the span.
inline double BlackmanWindow(double position, double span) {
    const double angle = 2 * std::numbers::pi * position / span;
    return 0.42 - 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
}
