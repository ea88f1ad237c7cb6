#include "glisseo/fft/RaisedCosineWindow.h"

#include <cmath>
#include <numbers>

void CRaisedCosineWindow::Init(int size, double amplitude, double exponent) {
    // 2^-0.25. A signal passes two windows, before and behind a transform. With an exponent of 1 and frames that
    // overlap by three quarters their products add up to 1.5, of which the two scales leave 1.06.
    constexpr double kScale = 0.8408964;
    window_.resize(static_cast<size_t>(size));
    reciprocal_.resize(window_.size());
    for (size_t i = 0; i < window_.size(); ++i) {
        const double cosine = std::cos(2 * std::numbers::pi * static_cast<double>(i) / size);
        const double value = std::pow(0.5 - 0.5 * cosine, exponent) * amplitude * kScale;
        window_[i] = static_cast<float>(value);
        reciprocal_[i] = value == 0 ? 0 : static_cast<float>(1 / value);
    }
}
