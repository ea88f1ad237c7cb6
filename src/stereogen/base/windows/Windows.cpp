#include "stereogen/base/windows/Windows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kFloor = 1e-13;  // windows are divided by
constexpr double kCrossfadePower = 1.71;

double raised_cosine(double x) {
    return 0.5 - 0.5 * std::cos(x);
}

}  // namespace

void fade_window(float* w, int n, int m) {
    std::fill_n(w, n, 1.0f);
    const auto rise = [m](int i) {
        return static_cast<float>(std::max(kFloor, raised_cosine((2 * i + 1) * std::numbers::pi / (2 * m))));
    };
    for (int i = 0; i < std::min(m, n); ++i) w[i] = rise(i);
    for (int i = 0; i < std::min(m, n); ++i) w[n - 1 - i] = rise(i);
}

void crossfade_window(float* w, int n, int c, bool squared) {
    if (squared) {
        for (int i = 0; i < n; ++i) {
            const double x = std::max(kFloor, raised_cosine((2 * i + 1) * std::numbers::pi / n));
            w[i] = static_cast<float>(x * x);
        }
        return;
    }
    std::fill_n(w, n, 1.0f);
    const int half = c / 2;
    const auto power = [half](int k) {
        return std::max(kFloor, std::pow(raised_cosine((2 * k + 1) * std::numbers::pi / (4 * half)), kCrossfadePower));
    };
    const double norm = half > 0 ? 1 / (power(half - 1) + power(half)) : 0;
    for (int k = 0; k < half; ++k) {
        const double low = power(k) * norm;
        w[k] = w[n - 1 - k] = static_cast<float>(low);
        w[2 * half - 1 - k] = w[n - 2 * half + k] = static_cast<float>(1 - low);
    }
}

HalfEndFade half_end_fade(int order, bool wide) {
    const int base = order <= 9 ? 16 : order == 10 ? 24 : 32;
    return wide ? HalfEndFade{2 * base, base} : HalfEndFade{base, base / 4};
}

void fade_half_ends(float* w, int n, int order, bool wide, int oversampling) {
    const HalfEndFade ends = half_end_fade(order, wide);
    const int length = oversampling * ends.length, plateau = oversampling * ends.plateau;
    const int half = n / 2;
    for (int i = 0; i < length; ++i) {
        const float x = std::max(0.0f, static_cast<float>(i - plateau) / static_cast<float>(length - plateau));
        const float fade = 0.5f + 0.5f * std::cos(std::numbers::pi_v<float> * x);
        w[i] = std::lerp(w[i], w[half + i], fade);
        w[n - 1 - i] = std::lerp(w[n - 1 - i], w[half - 1 - i], fade);
    }
}
