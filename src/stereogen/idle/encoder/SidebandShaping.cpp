#include <algorithm>
#include <cmath>

#include "stereogen/encoder/StereoEncoder.h"

namespace {

constexpr float kSubcarrierHz = 38000, kSidebandHz = 18000;
constexpr int kSingleSideband = 4;

}  // namespace

void StereoEncoder::prepare_sidebands() {
    if (settings.shaping_mode == kSingleSideband) return;
    update_curve(whole_curve_, fft_size);
    update_curve(half_curve_, half_size);
}

void StereoEncoder::compose_shaped_sidebands(const Segment& s, float* x, const float* y) const {
    if (settings.shaping_mode == kSingleSideband) return compose_single_sideband(s, x, y);
    compose_vestigial_sideband(s, x, y);
}

// The difference turned by 90 degrees, on the quadrature carrier, cancels the upper sideband.
void StereoEncoder::compose_single_sideband(const Segment& s, float* x, const float* y) const {
    const int size = s.end - s.begin;
    float* const turned = s.spectrum;
    for (int i = 0; i < size; ++i) turned[i] = x[s.begin + i] - y[s.begin + i];
    ForwardFftInPlace(turned, s.order);
    for (int k = 0; k < size / 2; ++k) {
        const float re = turned[2 * k];
        turned[2 * k] = turned[2 * k + 1];
        turned[2 * k + 1] = -re;
    }
    InverseFftInPlace(turned, s.order);
    const Carriers& carriers = s.carriers;
    for (int i = s.begin; i < s.end; ++i) {
        x[i] = x[i] + y[i] + (x[i] - y[i]) * carriers.in_phase[i] - turned[i - s.begin] * carriers.quadrature[i] +
               carriers.pilot_rds[i];
    }
}

void StereoEncoder::compose_vestigial_sideband(const Segment& s, float* x, const float* y) const {
    for (int i = s.begin; i < s.end; ++i) x[i] = x[i] + y[i] + (x[i] - y[i]) * s.carriers.in_phase[i];
    ForwardFft(x + s.begin, s.spectrum, s.order);
    for (int k = 0; k <= s.curve.size / 2; ++k) {
        s.spectrum[2 * k] *= s.curve.gains[k];
        s.spectrum[2 * k + 1] *= s.curve.gains[k];
    }
    InverseFft(s.spectrum, x + s.begin, s.order);
    for (int i = s.begin; i < s.end; ++i) x[i] += s.carriers.pilot_rds[i];
}

// Near the subcarrier both sidebands stay. Further away the upper one falls to nothing and the lower one rises to
// twice its level, in such a way that a receiver gets the same sum.
void StereoEncoder::update_curve(SidebandCurve& curve, int size) const {
    if (curve.rate == sample_rate && curve.mode == settings.shaping_mode && curve.size == size) return;
    curve.rate = sample_rate;
    curve.mode = settings.shaping_mode;
    curve.size = size;

    const float kept_hz = curve.mode == 1 ? 250 : curve.mode == 3 ? 10000 : 500;
    const float gone_hz = curve.mode == 1 ? 1000 : kSubcarrierHz / 3;
    const float bins_per_hz = static_cast<float>(size) / sample_rate;
    const auto bin = [bins_per_hz](float hz) { return hz * bins_per_hz; };
    const float kept_above = bin(kSubcarrierHz + kept_hz), gone_above = bin(kSubcarrierHz + gone_hz);
    const float kept_below = bin(kSubcarrierHz - kept_hz), gone_below = bin(kSubcarrierHz - gone_hz);
    const auto highest = static_cast<int>(bin(kSubcarrierHz + kSidebandHz));
    const auto lowest = static_cast<int>(bin(kSubcarrierHz - kSidebandHz));
    for (int k = 0; k <= size / 2; ++k) {
        float gain = 1;
        if (k < lowest || k > highest) {
            gain = 1;
        } else if (k > static_cast<int>(gone_above)) {
            gain = 0;
        } else if (k > static_cast<int>(kept_above)) {
            gain = std::pow(
                std::clamp(1 - (static_cast<float>(k) - kept_above) / (gone_above - kept_above), 0.0f, 1.0f), 1.5f);
        } else if (k < static_cast<int>(gone_below)) {
            gain = 2;
        } else if (k < static_cast<int>(kept_below)) {
            gain = 2 - std::pow(static_cast<float>(k - static_cast<int>(gone_below)) / (kept_below - gone_below), 1.5f);
        }
        curve.gains[k] = gain;
    }
}
